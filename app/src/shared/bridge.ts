import type { JevStage, JevStatus } from './jev.ts'
import type { ActivityItem } from './views/activity.ts'
import type {
  AgentFailureIncidentView,
  ChaserOutcome,
  DrafterOutcome,
  RetryOutcomeView,
  ReviewOutcome,
  SorterOutcome,
  TaskerOutcome,
} from './views/agent-runs.ts'
import type { AgentActivity, AgentConfig, AgentStats, Autonomy, AutonomyAvailability } from './views/agents.ts'
import type { BoardColumnView, BoardPageOffsetsView } from './views/board.ts'
import type { BriefOutcome, DailyBrief } from './views/brief.ts'
import type { CalendarRangeRequest, CalendarRangeView } from './views/calendar.ts'
import type { ChatOutcome, ChatSummaryView, ChatTurnView, ProposalOutcome } from './views/chat.ts'
import type {
  ComposeDraftView,
  ComposePreviewView,
  CreateComposeDraftRequest,
  SaveComposeDraftRequest,
} from './views/compose.ts'
import type { ConnectionStatus, MailProvider, SyncReport } from './views/connection.ts'
import type { DraftCountsView, DraftRationaleView, DraftView } from './views/drafts.ts'
import type { MailListItem, MailListOptions, SearchHitView, ThreadMessageView } from './views/mail.ts'
import type {
  ConversationActionView,
  ConversationView,
  LabelStateView,
  MailboxCapabilitiesView,
  MailboxHydrationView,
  MailboxQueryView,
  MailLocationView,
  MailMutationResultView,
  MailMutationTargetView,
} from './views/mailbox.ts'
import type { BackfillState, MemoryCategory, MemoryCounts, MemoryItem, RuleItem } from './views/memory.ts'
import type { AiProviderTarget, ProviderCheckView, ProviderRoute } from './views/model-routes.ts'
import type {
  NotificationRuleItem,
  NotificationSettings,
  RemoteNotificationKind,
  RemoteNotificationStatus,
} from './views/notifications.ts'
import type { Profile, ViewPrefs } from './views/preferences.ts'
import type { SidebarMutation, SidebarSection } from './views/sidebar.ts'
import type { AppInfo, BackupOutcome, StoreStatus } from './views/status.ts'
import type { CreateTaskRequest, TaskCountsView, TaskDetailView, TaskRowView } from './views/tasks.ts'
import type { RouteCountsView, TriageCategory, TriageCounts, TriageRow } from './views/triage.ts'
import type { UpdateState } from './views/updates.ts'
import type { IsoTime, Verdict } from './views/values.ts'

/**
 * All that a window can ask of the background process, and hear from it. Every member has a channel of its own in
 * `CHANNEL`, and none takes a channel's name: a page that shows mail from anyone reaches what is named here, no more.
 *
 * A failed call rejects with its handler's sentence, behind a prefix that names the channel. The outcomes of agents,
 * questions and checks say in a field of their own what went wrong, and reject only when nothing could be tried at all.
 */
export interface TolvaneBridge extends TolvaneCalls, TolvanePushes {}

/** What windows ask. The background process has one handler for each. */
export interface TolvaneCalls
  extends ConnectionCalls,
    MailboxCalls,
    ComposeCalls,
    ThreadCalls,
    TaskCalls,
    DraftCalls,
    ChatCalls,
    AgentRunCalls,
    ModelRouteCalls,
    AgentCalls,
    MemoryCalls,
    SettingsCalls,
    StatusCalls {}

/**
 * The journal entry that a change wrote, for `undoAction`. Null when nothing was written: what was to be changed is gone,
 * or was already so.
 */
export type Undoable = string | null

export interface ConnectionCalls {
  connectionStatus(): Promise<ConnectionStatus>
  saveGraphConfig(clientId: string, tenantId: string): Promise<ConnectionStatus>
  saveGoogleConfig(clientId: string, clientSecret: string): Promise<ConnectionStatus>
  /** Waits for the user's consent in the browser. The new mailbox takes the place of the one before. */
  connectMailbox(provider: MailProvider): Promise<{ readonly email: string; readonly folders: number }>
  /** Whichever provider the mailbox has. */
  disconnectOutlook(): Promise<void>
  /** Null when no pass ran, or when it failed: `connectionStatus` says why. */
  syncNow(): Promise<SyncReport | null>
  setFolderWatched(folderId: string, watched: boolean): Promise<void>
}

/** The local mirror of the mailbox, and changes in the mailbox itself. No query means all conversations. */
export interface MailboxCalls {
  mailboxCapabilities(): Promise<MailboxCapabilitiesView>
  mailLocations(): Promise<readonly MailLocationView[]>
  mailboxPage(query?: MailboxQueryView): Promise<readonly ConversationView[]>
  mailboxCount(query?: MailboxQueryView): Promise<number>
  /**
   * Brings the provider's next page for the query's location and search into the mirror. A new visit begins with the newest
   * mail again.
   */
  hydrateMailboxPage(query?: MailboxQueryView, isNewVisit?: boolean): Promise<MailboxHydrationView>
  /** Brings all that the provider has for the query into the mirror, and gives the exact count for the user to confirm. */
  preflightMailbox(query?: MailboxQueryView): Promise<number>
  createMailLocation(displayName: string): Promise<MailLocationView>
  /** Without a `groupId` the change gets one of its own. */
  mutateMailbox(
    target: MailMutationTargetView,
    action: ConversationActionView,
    groupId?: string,
  ): Promise<MailMutationResultView>
  /** What has begun is finished. */
  cancelMailboxMutation(groupId: string): Promise<void>
  undoMailboxOperation(operationId: string): Promise<void>
  conversationLabelStates(threadId: string): Promise<readonly LabelStateView[]>
}

export interface ComposeCalls {
  /** 200 unless a limit is given. */
  composeDrafts(limit?: number): Promise<readonly ComposeDraftView[]>
  composeDraft(id: string): Promise<ComposeDraftView | null>
  createComposeDraft(request: CreateComposeDraftRequest): Promise<ComposeDraftView>
  saveComposeDraft(request: SaveComposeDraftRequest): Promise<ComposeDraftView>
  /** Asks the user for files. Gives the draft as it is when they choose none. */
  pickComposeAttachments(id: string, expectedRevision: number): Promise<ComposeDraftView>
  addDroppedComposeAttachments(id: string, expectedRevision: number, files: Iterable<File>): Promise<ComposeDraftView>
  removeComposeAttachment(id: string, attachmentId: string, expectedRevision: number): Promise<ComposeDraftView>
  /** Begins the time for Undo. The stored draft is what goes out. */
  queueComposeSend(id: string, expectedRevision: number): Promise<ComposeDraftView>
  cancelComposeSend(id: string): Promise<ComposeDraftView>
  /** For a window that closes while Send still waits for files: nothing goes out, and the draft says so. */
  abandonComposeSend(id: string): Promise<void>
  /** Looks for an uncertain send in the mailbox's sent mail. */
  recheckComposeSend(id: string): Promise<ComposeDraftView>
  discardComposeDraft(id: string): Promise<ComposeDraftView>
  popOutCompose(id: string): Promise<void>
  /** True when the draft is open in a window of its own. Only that window can then change it. */
  focusComposeWindow(id: string): Promise<boolean>
  composePreview(draftId: string): Promise<ComposePreviewView>
  /** False when the user names no file. */
  saveIncomingAttachment(messageId: string, attachmentId: string): Promise<boolean>
  signature(): Promise<string>
  /** `expectedEmail` is the mailbox that the user sees: no signature lands on another. Gives the text as stored. */
  setSignature(text: string, expectedEmail: string): Promise<string>
  /** Stores nothing: the user looks at the text first. */
  importGmailSignature(expectedEmail: string): Promise<{ readonly text: string }>
}

export interface ThreadCalls {
  /** 200 unless a limit is given. */
  recentMail(limit?: number, options?: MailListOptions): Promise<readonly MailListItem[]>
  recentMailCount(options?: MailListOptions): Promise<number>
  /** 25 cards a column unless a limit is given. */
  board(limit?: number, route?: string, offsets?: BoardPageOffsetsView): Promise<readonly BoardColumnView[]>
  /**
   * With the time of the newest message that the user was shown, nothing happens when somebody else has written since: the
   * new mail has to be judged. The same for a snooze.
   */
  completeThread(threadId: string, newestShown?: IsoTime): Promise<Undoable>
  routeCounts(): Promise<RouteCountsView>
  /** Every category when none, or "all", is given; 100 rows unless a limit is given. */
  triageQueue(category?: TriageCategory | 'all', limit?: number): Promise<readonly TriageRow[]>
  triageCounts(): Promise<TriageCounts>
  snoozeThread(threadId: string, preset: 'tomorrow' | 'next-week', newestShown?: IsoTime): Promise<Undoable>
  /** A hidden thread shows and counts nowhere. The mailbox is not touched. */
  setThreadHidden(threadId: string, hidden: boolean): Promise<Undoable>
  /** How many there were. This can't be undone. */
  restoreHiddenThreads(): Promise<number>
  hiddenThreadCount(): Promise<number>
  /** In this application only. False lets the mailbox's own state show again. */
  markThreadUnread(threadId: string, unread: boolean): Promise<Undoable>
  /** 50 unless a limit is given. */
  searchMail(query: string, limit?: number): Promise<readonly SearchHitView[]>
  /** All of them, the oldest first. In a very long conversation the earlier ones come with the beginning of their text. */
  threadMessages(threadId: string): Promise<readonly ThreadMessageView[]>
  /** Null when it is gone. */
  threadMessage(threadId: string, messageId: string): Promise<ThreadMessageView | null>
  recordFeedback(actionId: string, verdict: Verdict, note?: string): Promise<void>
}

export interface TaskCalls {
  /** "mine" unless another group is given, and 200 unless a limit is. */
  tasks(group?: 'mine' | 'delegated' | 'overdue' | 'done', limit?: number): Promise<readonly TaskRowView[]>
  taskCounts(): Promise<TaskCountsView>
  calendarRange(request: CalendarRangeRequest): Promise<CalendarRangeView>
  taskDetail(id: string): Promise<TaskDetailView | null>
  completeTask(id: string): Promise<Undoable>
  reopenTask(id: string): Promise<Undoable>
  /** Without an owner the task is the user's own. */
  setTaskOwner(id: string, owner?: string): Promise<Undoable>
  setTaskDue(id: string, dueAt?: string): Promise<Undoable>
  setTaskDetails(id: string, details?: string): Promise<Undoable>
  addTaskNote(id: string, body: string): Promise<Undoable>
  createTask(input: CreateTaskRequest): Promise<Undoable>
}

/** Drafts as the agents wrote them. */
export interface DraftCalls {
  draftRationale(draftId: string): Promise<DraftRationaleView | null>
  /** 100 unless a limit is given, which may be as high as there are drafts. */
  drafts(limit?: number): Promise<readonly DraftView[]>
  threadDrafts(threadId: string): Promise<readonly DraftView[]>
  draftCounts(): Promise<DraftCountsView>
  /** Sends nothing. */
  approveDraft(id: string): Promise<Undoable>
  /** Sends at once. The journal entry that it gives can't be undone. */
  sendDraft(id: string): Promise<string>
  editDraft(id: string, bodyText: string): Promise<Undoable>
  discardDraft(id: string): Promise<Undoable>
}

export interface ChatCalls {
  /** Null is the conversation that belongs to no thread. */
  chatHistory(threadId: string | null, taskId?: string): Promise<readonly ChatTurnView[]>
  /** Waits for the whole answer. `refs` are further threads that the question is about. */
  askVesk(threadId: string | null, question: string, refs?: readonly string[], taskId?: string): Promise<ChatOutcome>
  applyProposal(proposalId: string): Promise<ProposalOutcome>
  declineProposal(proposalId: string): Promise<void>
  chatConversations(): Promise<readonly ChatSummaryView[]>
}

export interface AgentRunCalls {
  runReviewer(limit?: number): Promise<ReviewOutcome>
  runSorter(limit?: number): Promise<SorterOutcome>
  runTasker(limit?: number): Promise<TaskerOutcome>
  runDrafter(limit?: number): Promise<DrafterOutcome>
  runChaser(limit?: number): Promise<ChaserOutcome>
  extractTasks(threadId: string): Promise<TaskerOutcome>
  draftReply(threadId: string): Promise<DrafterOutcome>
  /** One record for each agent that runs now. */
  agentActivity(): Promise<readonly AgentActivity[]>
  agentFailureHistory(): Promise<readonly AgentFailureIncidentView[]>
  retryFailedItems(incidentId: string): Promise<RetryOutcomeView>
  dismissAgentFailure(incidentId: string): Promise<void>
}

export interface ModelRouteCalls {
  providerRoutes(): Promise<readonly ProviderRoute[]>
  /**
   * Starts the provider's own sign-in in the browser, or joins the one that waits there. `startsAgain` ends that one and
   * begins another, which then answers both calls.
   */
  connectAiProvider(target: AiProviderTarget, startsAgain?: boolean): Promise<readonly ProviderRoute[]>
  /** Makes one paid call with made-up data, on the route that failed last unless the brief's is asked for. */
  checkAiProvider(stage?: 'brief'): Promise<ProviderCheckView>
  jevStatus(): Promise<JevStatus>
  saveJevKey(key: string): Promise<JevStatus>
  removeJevKey(): Promise<JevStatus>
  checkJev(): Promise<ProviderCheckView>
  setJevStage(stage: JevStage, enabled: boolean): Promise<JevStatus>
}

/** The agents' settings and figures, and the journal of what everyone did. */
export interface AgentCalls {
  agents(): Promise<{ readonly agents: readonly AgentConfig[]; readonly availability: AutonomyAvailability }>
  setAgentAutonomy(id: string, autonomy: Autonomy): Promise<readonly AgentConfig[]>
  setAgentAuto(id: string, auto: boolean): Promise<readonly AgentConfig[]>
  setAgentConfidence(id: string, floor: number): Promise<readonly AgentConfig[]>
  agentStats(agent: string): Promise<AgentStats>
  /** 100 unless a limit is given. */
  activity(limit?: number, agent?: string): Promise<readonly ActivityItem[]>
  undoAction(actionId: string): Promise<void>
}

export interface MemoryCalls {
  /** Every category when none, or "all", is given; 500 unless a limit is given. */
  memoryList(
    category?: MemoryCategory | 'all',
    unconfirmedOnly?: boolean,
    limit?: number,
  ): Promise<readonly MemoryItem[]>
  memoryCounts(): Promise<MemoryCounts>
  memoryConfirm(id: string): Promise<void>
  memoryDrop(id: string): Promise<void>
  memoryEdit(id: string, statement: string): Promise<void>
  rules(): Promise<readonly RuleItem[]>
  addRule(text: string): Promise<void>
  removeRule(id: string): Promise<void>
  /** Today's, if it has been written. */
  brief(): Promise<DailyBrief | null>
  generateBrief(): Promise<BriefOutcome>
  /** Reading it takes in what has finished meanwhile. */
  backfillState(): Promise<BackfillState>
  startBackfill(): Promise<BackfillState>
  cancelBackfill(): Promise<BackfillState>
  resumeBackfill(): Promise<BackfillState>
}

/** A change gives the whole state as it was read back after it. */
export interface SettingsCalls {
  profile(): Promise<Profile>
  setProfile(patch: Partial<Profile>): Promise<Profile>
  notifications(): Promise<NotificationSettings>
  setNotifications(patch: Partial<NotificationSettings>): Promise<NotificationSettings>
  remoteNotificationStatus(): Promise<RemoteNotificationStatus>
  beginTelegramPairing(token: string): Promise<RemoteNotificationStatus>
  completeTelegramPairing(): Promise<RemoteNotificationStatus>
  connectRemoteWebhook(
    kind: Exclude<RemoteNotificationKind, 'telegram'>,
    webhookUrl: string,
    destinationLabel?: string,
  ): Promise<RemoteNotificationStatus>
  testRemoteNotification(): Promise<RemoteNotificationStatus>
  pauseRemoteNotification(paused: boolean): Promise<RemoteNotificationStatus>
  disconnectRemoteNotification(): Promise<RemoteNotificationStatus>
  notificationRules(): Promise<readonly NotificationRuleItem[]>
  addNotificationRule(text: string): Promise<readonly NotificationRuleItem[]>
  updateNotificationRule(id: string, text: string): Promise<readonly NotificationRuleItem[]>
  removeNotificationRule(id: string): Promise<readonly NotificationRuleItem[]>
  viewPrefs(): Promise<ViewPrefs>
  setViewPrefs(patch: Partial<ViewPrefs>): Promise<ViewPrefs>
  sidebarLayout(): Promise<readonly SidebarSection[]>
  sidebarMutate(mutation: SidebarMutation): Promise<readonly SidebarSection[]>
}

export interface StatusCalls {
  storeStatus(): Promise<StoreStatus>
  appInfo(): Promise<AppInfo>
  /** Asks the user for the file. */
  backupStore(passphrase: string): Promise<BackupOutcome>
  restoreStore(passphrase: string): Promise<BackupOutcome>
  /** Both show a file of ours in the system's file manager; no window can name another. */
  revealEnvFile(): Promise<void>
  revealLogFile(): Promise<void>
  /** Does not ask the feed. */
  updateStatus(): Promise<UpdateState>
  checkForUpdate(): Promise<UpdateState>
  /** Answers when the download has ended. */
  downloadUpdate(): Promise<UpdateState>
  cancelUpdateDownload(): Promise<UpdateState>
  /** Has every window save its drafts, then quits and installs. */
  installUpdate(): Promise<void>
  /** The answer to `onPrepareUpdateRestart`. The window hears nothing of what becomes of it. */
  finishUpdatePreparation(id: string, saved: boolean): void
}

/** What the background process tells windows unasked. */
export interface PushPayloads {
  appCommand: AppCommand
  prepareUpdateRestart: { readonly id: string; readonly version: string }
  /** The id of a restart that will not happen after all. */
  releaseUpdateRestart: string
}

/** Chosen in the menu, or by its key. A window that has nothing to do for it ignores it. */
export type AppCommand = 'new-message' | 'reply' | 'reply-all' | 'forward' | 'search-mail'

/** Each subscription gives the function that ends it. */
export interface TolvanePushes {
  onAppCommand(listener: (command: PushPayloads['appCommand']) => void): () => void
  onPrepareUpdateRestart(listener: (restart: PushPayloads['prepareUpdateRestart']) => void): () => void
  onReleaseUpdateRestart(listener: (id: PushPayloads['releaseUpdateRestart']) => void): () => void
}
