import type { ComposeModeView } from './compose.ts'
import type { ThreadStatus } from './mail.ts'
import type { IsoTime } from './values.ts'

/** The provider can do it; it could if the user signed in again; it can't. */
export type CapabilityStateView = 'available' | 'consent-required' | 'unsupported'

export interface MailboxCapabilitiesView {
  readonly send: CapabilityStateView
  readonly setRead: CapabilityStateView
  readonly archive: CapabilityStateView
  readonly move: CapabilityStateView
  readonly labels: CapabilityStateView
  readonly createLocation: CapabilityStateView
  readonly attachments: CapabilityStateView
  readonly remoteSearch: CapabilityStateView
  readonly locationModel: 'folders' | 'labels'
  /** Changes in the mailbox are refused while it is there; reading works. */
  readonly writePreparation?: { readonly remainingConversations: number }
}

export interface MailLocationView {
  readonly id: string
  readonly displayName: string
  /** A virtual one is a view of mail that lies elsewhere: nothing can be moved there. */
  readonly kind: 'folder' | 'label' | 'virtual'
  readonly parentId: string | null
  /** "inbox", "sentitems", "archive" and the like; null for the user's own. */
  readonly systemRole: string | null
  readonly watched: boolean
  readonly canMoveTo: boolean
}

export type MailSortView =
  | 'date_desc'
  | 'date_asc'
  | 'sender_asc'
  | 'sender_desc'
  | 'subject_asc'
  | 'subject_desc'
  | 'unread_first'
  | 'read_first'
  | 'attachments_first'
  | 'no_attachments_first'

export interface MailboxQueryView {
  /** A location's id; "@all", like absent, for everything; "@archive" for mail in no system location. */
  readonly locationId?: string
  readonly search?: string
  readonly read?: 'all' | 'read' | 'unread'
  readonly attachments?: 'all' | 'with' | 'without'
  readonly tracked?: 'all' | 'tracked' | 'untracked'
  /** "branch:" or "vendor:" and a name, in any case. */
  readonly route?: string
  /** Absent: "date_desc". */
  readonly sort?: MailSortView
  readonly offset?: number
  /** At most 200, like absent. */
  readonly limit?: number
}

/** One thread. All it says is said of the thread's messages that match the query. */
export interface ConversationView {
  readonly threadId: string
  readonly latestMessageId: string
  readonly senderName: string | null
  readonly senderAddress: string | null
  readonly subject: string | null
  readonly preview: string | null
  readonly receivedAt: IsoTime
  readonly messageCount: number
  readonly unread: boolean
  readonly hasAttachments: boolean
  readonly tracked: boolean
  readonly status: ThreadStatus
  readonly branch: string | null
  readonly vendor: string | null
  readonly markedUnread: boolean
  /** The thread's newest live draft in the composer. */
  readonly draftMode: ComposeModeView | null
  readonly draftState: 'editing' | 'queued' | 'sending' | 'send_unknown' | null
}

/** Locations are named by our own ids. */
export type ConversationActionView =
  | { readonly kind: 'set-read'; readonly read: boolean }
  | { readonly kind: 'archive'; readonly sourceLocationId: string }
  | { readonly kind: 'move'; readonly sourceLocationId: string; readonly destinationLocationId: string }
  | { readonly kind: 'set-labels'; readonly add: readonly string[]; readonly remove: readonly string[] }

export type MailMutationTargetView =
  | {
      readonly kind: 'conversations'
      readonly conversationIds: readonly string[]
      /** The time of the newest message that the user was shown of each. Unread mail that came later stays as it is. */
      readonly newestShown?: Readonly<Record<string, IsoTime>>
    }
  /** Nothing is changed unless the query still finds as many conversations as the user confirmed. */
  | {
      readonly kind: 'query'
      readonly query: MailboxQueryView
      readonly confirmedCount: number
      /** When the list was read that the user chose from. Unread mail that was stored later stays as it is. */
      readonly listedAt?: IsoTime
    }

export interface MailMutationResultView {
  /** Cancels the change while it runs. */
  readonly groupId: string
  readonly requested: number
  readonly succeeded: number
  /** Also those of which only a part was changed. They count as succeeded, too, and can be undone. */
  readonly failed: readonly FailedMutationView[]
  /** One for each conversation that the provider answered for; each can be undone by itself. */
  readonly operationIds: readonly string[]
  /** The query's count now, when it is no longer the confirmed one. Nothing was changed then. */
  readonly countChanged?: number
  /** How many conversations were never begun, because the change was cancelled. */
  readonly cancelled?: number
}

export interface FailedMutationView {
  readonly threadId: string
  readonly message: string
  /** The name of the location that the conversation was to be taken out of, when it lies elsewhere. */
  readonly notIn?: string
}

export interface MailboxHydrationView {
  /** Messages that the list didn't show before. */
  readonly added: number
  /** Messages that it showed and that are no longer in it. */
  readonly removed?: number
  /** All that the provider has for the list is here. */
  readonly complete: boolean
  /** More mail may belong on the page that the query asks for, or right behind it. */
  readonly isPartial?: boolean
  /** The provider could not be asked. */
  readonly localCacheOnly: boolean
}

export interface LabelStateView {
  readonly locationId: string
  readonly state: 'all' | 'some' | 'none'
}
