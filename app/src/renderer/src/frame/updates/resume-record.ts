/*
 * Keeps one record of where the user was across the restart for an update. Saving joins the
 * remembered view and inbox with version, mailbox and time. Restoring first decides by these three
 * whether the record counts, then checks every field on its own, so a bad one is dropped without
 * losing the rest. What passes is handed to the resume module, and the view is returned to the
 * caller.
 */
import type { MailboxQueryView } from '#shared/views/mailbox.ts'
import { SORT_OPTIONS } from '../../views/mail/header/sort-options.ts'
import { keepText, keptText } from '../../window/kept-text.ts'
import {
  type InboxResume,
  rememberedUpdateInbox,
  rememberedUpdateView,
  rememberUpdateView,
  restoreUpdateInbox,
  restoreUpdateThread,
  type WorkspaceResume,
} from '../../window/resume.ts'
import { ALL_VIEW_IDS } from '../../window/view-ids.ts'

const KEY = 'tolvane:update-resume'
const LONGEST_AGE_MS = 48 * 3_600_000

/** Writes down where the user is, for the first start of that version with that mailbox. */
export function saveUpdateResume(version: string, accountId: string | undefined): void {
  if (!accountId) return
  const record = { ...rememberedUpdateView(), inbox: rememberedUpdateInbox(), version, accountId, savedAt: Date.now() }
  keepText(KEY, JSON.stringify(record))
}

/** The restart did not happen. */
export function clearUpdateResume(): void {
  keepText(KEY, null)
}

/** Hands everything to the views that it is for, and gives the view to show. Only once. */
export function restoreUpdateResume(version: string, accountId: string): WorkspaceResume | undefined {
  const record = parsed(keptText(KEY))
  // A missing time gives NaN, which fails both comparisons below, and a time in the future gives a
  // negative age. Either way the record is dropped.
  const ageMs = Date.now() - Number(record.savedAt)
  const isForUs = record.accountId === accountId && ageMs >= 0 && ageMs <= LONGEST_AGE_MS
  if (isForUs && record.version !== version) return undefined // it waits for the version that it names
  // Erased before its content is examined, so an unusable record is not met again at the next
  // start. The check for the version has to come first, or a start of another version would
  // destroy the record.
  keepText(KEY, null)
  const view = ALL_VIEW_IDS.find((id) => id === record.view)
  if (!isForUs || !view) return undefined
  const focus = shortText(record.focus)
  const threadId = shortText(record.threadId)
  const inbox = readInbox(record.inbox)
  rememberUpdateView(view, focus)
  if (threadId !== undefined) restoreUpdateThread({ view, threadId })
  if (inbox) restoreUpdateInbox(inbox)
  return { view, focus, threadId }
}

/** Another version may have written it, so nothing in it is taken for granted. */
function readInbox(inbox: unknown): InboxResume | undefined {
  // `Object` turns null and undefined into an empty object, so taking it apart can't throw.
  const { query, threadId } = Object(inbox)
  if (typeof query !== 'object' || query === null) return undefined
  return { query: readQuery(query), threadId: shortText(threadId) }
}

function readQuery(query: Record<string, unknown>): MailboxQueryView {
  const { offset } = query
  // What fails its check becomes undefined, only the offset falls back to 0: -1 and 2.5 give 0,
  // and 250,000 gives 100,000.
  return {
    locationId: shortText(query.locationId),
    search: shortText(query.search, 2000),
    route: shortText(query.route),
    read: oneOf(['all', 'read', 'unread'], query.read),
    attachments: oneOf(['all', 'with', 'without'], query.attachments),
    tracked: oneOf(['all', 'tracked', 'untracked'], query.tracked),
    sort: oneOf(SORT_VALUES, query.sort),
    offset: Number.isSafeInteger(offset) && Number(offset) >= 0 ? Math.min(Number(offset), 100_000) : 0,
  }
}

const SORT_VALUES = SORT_OPTIONS.map(({ value }) => value)

function oneOf<const Choice>(choices: readonly Choice[], value: unknown): Choice | undefined {
  return choices.find((choice) => choice === value)
}

/**
 * The limit itself is excluded: 499 characters pass, 500 do not.
 */
function shortText(value: unknown, limit = 500): string | undefined {
  return typeof value === 'string' && value.length < limit ? value : undefined
}

function parsed(text: string | null): Record<string, unknown> {
  try {
    // Valid JSON may still be null or a bare number. As an object it simply has none of the
    // fields.
    return Object(JSON.parse(text ?? ''))
  } catch {
    return {}
  }
}
