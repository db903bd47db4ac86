import type { AddressView, IsoTime } from './values.ts'

/** A reply or a nudge as an agent wrote it. */
export interface DraftView {
  readonly id: string
  readonly threadId: string
  /** A reply answers the thread's sender; a nudge chases a colleague who owes something on the thread. */
  readonly kind: 'reply' | 'nudge'
  readonly threadSubject: string | null
  readonly to: readonly AddressView[]
  readonly subject: string | null
  readonly bodyText: string
  /** One line on what the draft does. */
  readonly intent: string | null
  readonly state: 'pending' | 'editing' | 'approved' | 'sent' | 'discarded'
  readonly createdAt: IsoTime
  readonly updatedAt: IsoTime
  readonly actionId: string | null
  /** The user has rewritten the words. */
  readonly edited: boolean
  /** The other side wrote after the draft was last touched: it can't be sent. */
  readonly stale: boolean
  /** False when another mailbox is connected now: the draft would go out as the wrong person, so it can't be sent. */
  readonly onLiveMailbox: boolean
  readonly confidence: number | null
}

/** Why an agent wrote a draft as it did. */
export interface DraftRationaleView {
  readonly confidence: number | null
  readonly model: string | null
  readonly provider: string | null
  /** What the agent drew on. */
  readonly memories: readonly { readonly id: string; readonly text: string }[]
}

/** Drafts of the composer, by where they stand. */
export interface DraftCountsView {
  /** An agent's, not yet touched by the user. */
  readonly pending: number
  readonly editing: number
  readonly approved: number
  readonly discarded: number
  /** All that are still in front of the user. */
  readonly live: number
  readonly replies: number
  readonly nudges: number
}
