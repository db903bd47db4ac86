import type {
  ConversationView,
  MailboxCapabilitiesView,
  MailboxQueryView,
  MailLocationView,
  MailSortView,
} from '#shared/views/mailbox.ts'
import type { IsoTime } from '#shared/views/values.ts'
import type { InboxComposer, InboxResume } from '../../../window/resume.ts'
import type { InboxFilters } from '../header/filters.ts'
import { ALL_MAIL, DRAFTS } from '../rail/locations.ts'

export const PAGE_SIZE = 200

/** What the mail screen shows, and what the user has chosen in it. The functions beside this file say how it changes. */
export interface InboxState {
  readonly locations: readonly MailLocationView[]
  /** Undefined until they have been read. */
  readonly capabilities: MailboxCapabilitiesView | undefined
  /** The last reading of them. */
  readonly hasFailed: { readonly locations: boolean; readonly capabilities: boolean }

  /** What the list shows: a location's id, or one of the screen's own. Empty until its locations are known. */
  readonly locationId: string
  readonly search: string
  readonly filters: InboxFilters
  readonly sort: MailSortView
  /** From 0. */
  readonly page: number
  /** Another number reads the same list again. */
  readonly revision: number

  /** As it was last read. It stays while another is on its way. */
  readonly list: ConversationList | undefined
  /**
   * When the newest mail came that a list has shown of each conversation, for a selection can lie on several pages. Of a
   * selected one it stays as it was then: what comes later may be out of sight, or under a dialog.
   */
  readonly newestShown: ReadonlyMap<string, IsoTime>
  /** On all pages. It comes after the list, and stays until there is another; null when it could not be read. */
  readonly total: number | null | undefined
  /** Why it could not be read, or ''. */
  readonly listFailure: string

  /** What a window shows that is too narrow for all three. */
  readonly pane: 'folders' | 'list' | 'reader'
  /** The conversation in the reader, or the last one that was. */
  readonly opened: ConversationView | undefined
  /** Another number reads its messages again. */
  readonly threadRevision: number
  /** A conversation that the next reading of the list decides about. */
  readonly awaited: AwaitedConversation | undefined
  /** The user has marked them unread, so looking at them doesn't mark them read. */
  readonly keptUnread: ReadonlySet<string>

  /** The draft that is being written under the list. */
  readonly composer: InboxComposer | undefined
  /** Another number when a draft was changed here: the lists say which there are. */
  readonly draftChanges: number

  readonly selection: Selection
  /** Changes of selections that are under way. */
  readonly runs: readonly ChangeRun[]
  /** Conversations that the user is changing one by one. */
  readonly changing: readonly string[]
  readonly notice: InboxNotice | undefined
  /** What comes of other work. It has a place of its own, since it may come late and must not cover an Undo. */
  readonly report: InboxNotice | undefined
  readonly changeFailure: ChangeFailure | undefined
}

export interface ChangeFailure {
  readonly sentence: string
  /** The user did not ask for the change, and hears of it only back in the list. */
  readonly isQuiet?: boolean
}

export interface ConversationList {
  /** What it was read with. */
  readonly query: MailboxQueryView
  /** Other pages of the same reading have the same text here. */
  readonly reading: string
  readonly readAt: IsoTime
  readonly rows: readonly ConversationView[]
}

/** What a change in the list acts on. */
export type Selection = SelectedThreads | SelectedMatches

interface SelectedThreads {
  readonly kind: 'threads'
  readonly threadIds: ReadonlySet<string>
}

/** All that the query finds. The user has agreed to that many, and the change is refused when there are others. */
interface SelectedMatches {
  readonly kind: 'matching'
  readonly confirmedCount: number
  /** When the list was read that they chose from. */
  readonly listedAt: IsoTime | undefined
}

export function threadsOf(threadIds: Iterable<string>): SelectedThreads {
  return { kind: 'threads', threadIds: new Set(threadIds) }
}

export const NOTHING = threadsOf([])

/** A change of a selection, while the mailbox is at it. */
export interface ChangeRun {
  /** What the background process knows it by. */
  readonly groupId: string
  readonly selection: Selection
  /** Those of the selection that were on screen. */
  readonly threadIds: ReadonlySet<string>
  /** `listedSet` when it was begun. */
  readonly listed: string
}

export interface InboxNotice {
  readonly text: string
  /** Changes that it offers to undo. */
  readonly operationIds: readonly string[]
  /** The conversation that they have changed, if it is one. */
  readonly threadId?: string
  /** On the clock of `Date.now`; null while they are being undone. */
  readonly endsAt: number | null
}

export interface AwaitedConversation {
  readonly threadId: string
  /** It was open when the user had to leave; a change may have taken it out of the list, or an undo altered it. */
  readonly since: 'leaving' | 'change' | 'undo'
}

export function noticeOf(text: string, seconds: number, operationIds: readonly string[] = []): InboxNotice {
  return { text, operationIds, endsAt: Date.now() + seconds * 1000 }
}

export interface InboxStart {
  readonly onDrafts: boolean
  readonly route: string
  /** Where the user was when they had to leave. */
  readonly resume: InboxResume | undefined
}

export function startState({ onDrafts, route, resume }: InboxStart): InboxState {
  const query = resume?.query ?? {}
  return {
    locations: [],
    capabilities: undefined,
    hasFailed: { locations: false, capabilities: false },
    locationId: onDrafts ? DRAFTS : (query.locationId ?? ''),
    search: query.search ?? '',
    filters: {
      read: query.read ?? 'all',
      attachments: query.attachments ?? 'all',
      tracked: query.tracked ?? 'all',
      route: query.route ?? route,
    },
    sort: query.sort ?? 'date_desc',
    page: Math.floor((query.offset ?? 0) / PAGE_SIZE),
    revision: 0,
    list: undefined,
    newestShown: new Map(),
    total: undefined,
    listFailure: '',
    pane: onDrafts || resume ? 'list' : 'folders',
    opened: undefined,
    threadRevision: 0,
    awaited: resume?.threadId && !onDrafts ? { threadId: resume.threadId, since: 'leaving' } : undefined,
    keptUnread: new Set(),
    composer: resume?.composer,
    draftChanges: 0,
    selection: NOTHING,
    runs: [],
    changing: [],
    notice: undefined,
    report: undefined,
    changeFailure: undefined,
  }
}

/** What the background process is asked for. */
export function listQuery({ locationId, search, filters, sort, page }: InboxState): MailboxQueryView {
  const { route, ...others } = filters
  const words = search.trim()
  return {
    locationId: locationId === DRAFTS || locationId === '' ? ALL_MAIL : locationId,
    ...(words && { search: words }),
    ...others,
    ...(route && { route }),
    sort,
    offset: page * PAGE_SIZE,
    limit: PAGE_SIZE,
  }
}

/** All that the list finds, on whatever page it is. */
export function matchingQuery(state: InboxState): MailboxQueryView {
  return { ...listQuery(state), offset: 0 }
}

/** The same text as long as the list is about the same conversations, in whatever order and on whatever page. */
export function listedSet(state: InboxState): string {
  return JSON.stringify({ ...matchingQuery(state), sort: undefined })
}

/** What the boxes of the list show. */
export function checkedThreads({ selection, list }: Pick<InboxState, 'selection' | 'list'>): ReadonlySet<string> {
  if (selection.kind === 'threads') return selection.threadIds
  return new Set(list?.rows.map(({ threadId }) => threadId))
}

export function selectedCount(selection: Selection): number {
  return selection.kind === 'threads' ? selection.threadIds.size : selection.confirmedCount
}
