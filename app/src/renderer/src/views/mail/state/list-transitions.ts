import type { MailboxCapabilitiesView, MailLocationView, MailSortView } from '#shared/views/mailbox.ts'
import type { InboxFilters } from '../header/filters.ts'
import { ALL_MAIL, DRAFTS, locationWithRole } from '../rail/locations.ts'
import { type ConversationList, checkedThreads, type InboxState, listQuery, NOTHING, noticeOf } from './inbox-state.ts'

export type Transition = (state: InboxState) => InboxState
export type Update = (transition: Transition) => void

export const locationsRead =
  (locations: readonly MailLocationView[]): Transition =>
  (last) => {
    const state = { ...last, locations, hasFailed: { ...last.hasFailed, locations: false } }
    const { locationId } = state
    const home = locationWithRole(locations, 'inbox')?.id ?? ALL_MAIL
    if (locationId === '') return { ...state, locationId: home }
    if (locationId.startsWith('@') || locations.some(({ id }) => id === locationId)) return state
    return {
      ...state,
      ...firstPage,
      locationId: home,
      notice: noticeOf('Your previous folder is no longer available. Opened Inbox.', 8),
    }
  }

export const locationsFailed: Transition = (state) => ({
  ...state,
  hasFailed: { ...state.hasFailed, locations: true },
})

export const capabilitiesRead =
  (capabilities: MailboxCapabilitiesView): Transition =>
  (state) => ({ ...state, capabilities, hasFailed: { ...state.hasFailed, capabilities: false } })

export const capabilitiesFailed: Transition = (state) => ({
  ...state,
  hasFailed: { ...state.hasFailed, capabilities: true },
})

/** Reads the list also when it is the same one: something may have come into it. */
export const locationChosen =
  (locationId: string): Transition =>
  (state) => ({
    ...state,
    ...firstPage,
    locationId,
    revision: state.revision + 1,
    pane: 'list',
    opened: undefined,
    changeFailure: undefined,
  })

/** The application's own drafts are no mail, so a search leaves them. */
export const searched =
  (search: string): Transition =>
  (state) => {
    const leavesDrafts = state.locationId === DRAFTS && search.trim() !== ''
    return { ...state, ...firstPage, search, locationId: leavesDrafts ? ALL_MAIL : state.locationId }
  }

/** What was filed or read long ago is found too. */
export const searchedEverywhere =
  (search: string): Transition =>
  (state) =>
    searched(search)({ ...state, locationId: ALL_MAIL, filters: { ...state.filters, read: 'all' } })

export const filtered =
  (change: Partial<InboxFilters>): Transition =>
  (state) => ({ ...state, ...firstPage, filters: { ...state.filters, ...change } })

/** These are the same conversations, so what was selected of them stays. */
export const sorted =
  (sort: MailSortView): Transition =>
  (state) => ({ ...state, sort, page: 0 })

export const turnedTo =
  (page: number): Transition =>
  (state) => ({ ...state, page: Math.max(0, page) })

/** Of another list. No conversation of the one before is to open in it. */
const firstPage = { page: 0, selection: NOTHING, awaited: undefined }

/** An answer to what the list no longer shows doesn't come here. */
export const listRead =
  (list: ConversationList): Transition =>
  (last) => {
    const selected = checkedThreads(last)
    const kept = [...last.newestShown].filter(([threadId]) => selected.has(threadId))
    const times = list.rows.map(({ threadId, receivedAt }) => [threadId, receivedAt] as const)
    const newestShown = new Map([...last.newestShown, ...times, ...kept])
    const state = { ...last, list, newestShown, listFailure: '' }
    return settleAwaited(list.rows.length === 0 ? { ...state, page: 0 } : state) // there may be mail before an empty page
  }

export const totalRead =
  (total: number | null): Transition =>
  (state) => ({ ...state, total })

export const listFailed =
  (sentence: string): Transition =>
  (state) => {
    // Under another title the rows of the list before would be taken for its own.
    const isOther = state.list?.query.locationId !== listQuery(state).locationId
    const shown = isOther ? { list: undefined, total: null } : {}
    return { ...state, ...shown, listFailure: sentence }
  }

function settleAwaited(state: InboxState): InboxState {
  const { awaited, opened, list, keptUnread } = state
  if (!awaited) return state
  const settled = { ...state, awaited: undefined }
  const found = list?.rows.find(({ threadId }) => threadId === awaited.threadId)
  if (awaited.since === 'leaving') {
    if (found) return { ...settled, opened: found, pane: 'reader' }
    const text = 'Your previous conversation is no longer in this view. Your folder is ready.'
    return { ...settled, notice: noticeOf(text, 8) }
  }
  if (awaited.threadId !== opened?.threadId) return settled // the user has gone on to another one
  if (!found) return awaited.since === 'undo' ? settled : { ...settled, opened: undefined, pane: 'list' }
  const isUnreadAgain = awaited.since === 'undo' && found.unread && !opened.unread
  return {
    ...settled,
    opened: found,
    threadRevision: state.threadRevision + 1, // newer mail may have kept it here
    keptUnread: isUnreadAgain ? keptUnread.union(new Set([found.threadId])) : keptUnread,
  }
}
