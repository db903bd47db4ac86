import type { IsoTime } from './values.ts'

export type BoardStageView = 'needs_decision' | 'drafted' | 'waiting' | 'closed'

/** The first row of each column's page; 0 where absent. */
export type BoardPageOffsetsView = { readonly [Stage in BoardStageView]?: number }

export interface BoardColumnView {
  readonly stage: BoardStageView
  readonly title: string
  /** Of the whole column, not of this page. */
  readonly count: number
  readonly cards: readonly BoardCardView[]
  /** Why the column can't have cards. */
  readonly unavailable?: string
}

export interface BoardCardView {
  readonly threadId: string
  readonly title: string
  readonly party: string | null
  readonly detail: string | null
  readonly amountCents: number | null
  /** The deadline as the Reviewer wrote it down, or the time of the last message. */
  readonly at: string | null
  readonly isDeadline: boolean
  /** The newest message that the card stands for. */
  readonly lastMessageAt: IsoTime | null
  readonly safety: boolean
  /** What the user or an agent did last to the thread and can be undone. */
  readonly actionId: string | null
}
