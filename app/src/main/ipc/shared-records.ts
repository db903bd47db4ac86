/*
 * Compares the store's record types with the copies the screens use, wholly at compile time: only
 * types are imported, and nothing runs. Each entry of the list asks Same about one pair and hands
 * the answer to MustBeTrue, so a mismatch is an error at the entry of that pair. Omit takes out
 * what one side has alone, or a nested list such as the attachments of a draft. Where an entry
 * compares keyof on both sides, only the names of the fields must agree, and a field whose type
 * differs still passes. A change to a compared record therefore has to be made on both sides
 * together.
 */
import type { LocalConversationAction, MailboxCapabilities, MailProvider } from '@tolvane/core/mail-source.ts'
import type { AgentFailureIncident } from '@tolvane/core/repos/agents/agent-failures.ts'
import type { Autonomy } from '@tolvane/core/repos/agents/agents.ts'
import type { ThreadStatus } from '@tolvane/core/repos/agents/classification.ts'
import type { MemoryCounts } from '@tolvane/core/repos/agents/memory.ts'
import type { TriageCounts, Verdict } from '@tolvane/core/repos/agents/triage.ts'
import type { ComposeAttachment } from '@tolvane/core/repos/compose/compose-attachments.ts'
import type { ComposeDraft } from '@tolvane/core/repos/compose/compose-draft.ts'
import type { DraftItem } from '@tolvane/core/repos/compose/draft-item.ts'
import type { DraftCounts } from '@tolvane/core/repos/compose/drafts.ts'
import type { RouteCount, SearchHit } from '@tolvane/core/repos/mail/mail.ts'
import type { ConversationItem, LabelState, MailboxQuery, MailLocation } from '@tolvane/core/repos/mailbox/mailbox.ts'
import type { NotificationRuleItem } from '@tolvane/core/repos/settings/notification-rules.ts'
import type { NotificationSettings } from '@tolvane/core/repos/settings/notification-settings.ts'
import type { Profile } from '@tolvane/core/repos/settings/profile.ts'
import type { RemoteNotificationKind } from '@tolvane/core/repos/settings/remote-notifications.ts'
import type { SidebarSectionPatch } from '@tolvane/core/repos/settings/sidebar.ts'
import type { SidebarSection } from '@tolvane/core/repos/settings/sidebar-layout.ts'
import type { ViewPrefs } from '@tolvane/core/repos/settings/view-prefs.ts'
import type { BoardCard, BoardColumn } from '@tolvane/core/repos/tasks/board.ts'
import type { CalendarRange } from '@tolvane/core/repos/tasks/calendar.ts'
import type { CalendarEntry } from '@tolvane/core/repos/tasks/calendar-entries.ts'
import type { TaskItem } from '@tolvane/core/repos/tasks/task-item.ts'
import type { TaskCounts, TaskNote } from '@tolvane/core/repos/tasks/tasks.ts'
import type { RichMessageBody } from '@tolvane/core/text/rich-message-types.ts'
import type * as shared from '#shared/ipc.ts'

/**
 * What the store and the screens both write down: the screens can't import the store, so they have copies. This doesn't
 * compile when a copy and its original differ in any field. What only one of the two has is named here.
 */
export type SharedRecords = [
  MustBeTrue<Same<MailProvider, shared.MailProvider>>,
  MustBeTrue<Same<MailboxCapabilities, Omit<shared.MailboxCapabilitiesView, 'writePreparation'>>>,
  MustBeTrue<Same<Omit<MailLocation, 'remoteId'>, shared.MailLocationView>>,
  MustBeTrue<Same<MailboxQuery, shared.MailboxQueryView>>,
  MustBeTrue<Same<ConversationItem, shared.ConversationView>>,
  MustBeTrue<Same<LocalConversationAction, shared.ConversationActionView>>,
  MustBeTrue<Same<LabelState, shared.LabelStateView>>,
  MustBeTrue<Same<ThreadStatus, shared.ThreadStatus>>,
  MustBeTrue<Same<SearchHit, shared.SearchHitView>>,
  MustBeTrue<Same<RichMessageBody, shared.RichMessageBodyView>>,
  MustBeTrue<Same<RouteCount, shared.RouteCount>>,
  MustBeTrue<Same<TriageCounts, shared.TriageCounts>>,
  MustBeTrue<Same<Verdict, shared.Verdict>>,
  MustBeTrue<
    Same<Omit<ComposeDraft, keyof OnlyForSending | 'attachments'>, Omit<shared.ComposeDraftView, 'attachments'>>
  >,
  MustBeTrue<Same<Omit<ComposeAttachment, 'sha256' | 'position'>, shared.ComposeAttachmentView>>,
  MustBeTrue<Same<DraftItem, Omit<shared.DraftView, 'onLiveMailbox'>>>,
  MustBeTrue<Same<DraftCounts, shared.DraftCountsView>>,
  MustBeTrue<Same<TaskItem, shared.TaskRowView>>,
  MustBeTrue<Same<Omit<TaskNote, 'taskId'>, shared.TaskNoteView>>,
  MustBeTrue<Same<TaskCounts, shared.TaskCountsView>>,
  MustBeTrue<Same<Omit<BoardColumn, 'cards'>, Omit<shared.BoardColumnView, 'cards'>>>,
  MustBeTrue<Same<Omit<BoardCard, 'stage'>, shared.BoardCardView>>,
  MustBeTrue<Same<keyof CalendarRange, keyof shared.CalendarRangeView>>,
  MustBeTrue<Same<keyof CalendarEntry, keyof shared.CalendarEntryView>>,
  MustBeTrue<Same<Autonomy, shared.Autonomy>>,
  MustBeTrue<Same<keyof AgentFailureIncident, keyof shared.AgentFailureIncidentView>>,
  MustBeTrue<Same<MemoryCounts, shared.MemoryCounts>>,
  MustBeTrue<Same<Profile, shared.Profile>>,
  MustBeTrue<Same<ViewPrefs, shared.ViewPrefs>>,
  MustBeTrue<Same<SidebarSection, shared.SidebarSection>>,
  MustBeTrue<Same<SidebarSectionPatch, shared.SidebarSectionPatch>>,
  MustBeTrue<Same<NotificationSettings, shared.NotificationSettings>>,
  MustBeTrue<Same<NotificationRuleItem, shared.NotificationRuleItem>>,
  MustBeTrue<Same<RemoteNotificationKind, shared.RemoteNotificationKind>>,
]

/**
 * Fields of a stored draft that the screens' view doesn't have; only their names are used, through
 * keyof. Pick accepts just the names that ComposeDraft really has, so renaming one of them there
 * is an error here. Omit alone would take a name that no longer exists without complaint.
 */
type OnlyForSending = Pick<ComposeDraft, 'originActionId' | 'sendAttemptId' | 'providerMessageId' | 'createdAt'>

/**
 * The constraint does the work, and the resulting type is of no use to anyone. Say the store's
 * record is { id: string } and the copy gains an optional note. Each is still assignable to the
 * other, but Same gives false, false does not extend true, and the compiler stops at that entry.
 * Without this wrapper the list would simply hold a false and compile.
 */
type MustBeTrue<Check extends true> = Check

/**
 * Stricter than assignable in both directions, which an optional field on one side alone would pass. The two functions
 * must stand here as they are: compared as one named type, they are taken for the same too easily.
 */
type Same<Stored, Copy> =
  (<Value>() => Value extends Stored ? true : false) extends <Value>() => Value extends Copy ? true : false
    ? true
    : false
