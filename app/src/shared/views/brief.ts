import type { IsoTime, LocalDay } from './values.ts'

export interface DailyBrief {
  /** Mail that came in after the brief was begun. */
  readonly newerMessages?: number
  readonly forDate: LocalDay
  readonly narrative: string
  readonly tiles: readonly BriefTile[]
  readonly cards: readonly BriefCard[]
  readonly messagesRead: number
  readonly generatedAt: IsoTime
  readonly costCents: number | null
}

/** A number, and where a press on it leads. Stored briefs of older versions lead nowhere. */
export interface BriefTile {
  readonly label: string
  readonly value: number
  readonly note: string
  readonly queue?: 'all' | 'needs_decision' | 'needs_reply' | 'waiting'
  /** Wins over `queue`. */
  readonly view?: 'drafts'
}

export interface BriefCard {
  readonly threadId: string
  readonly subject: string
  readonly from: string
  readonly urgencyScore: number
  readonly reasoning: string
  readonly deadlineAt?: string
  /** The newest message that the card stands for. */
  readonly lastMessageAt?: IsoTime
}

export interface BriefOutcome {
  /** Absent without an error too: then there is nothing to write about. */
  readonly brief?: DailyBrief
  readonly error?: string
}
