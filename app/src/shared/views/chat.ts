import type { IsoTime, Verdict } from './values.ts'

export interface ChatTurnView {
  readonly id: string
  readonly role: 'user' | 'agent'
  readonly body: string
  /** The threads that the user mentioned in this turn. */
  readonly refs: readonly string[]
  /** The same threads in the same order. */
  readonly referenceThreads: readonly { readonly threadId: string; readonly subject: string }[]
  readonly actionId?: string
  /** Why this turn has no answer. */
  readonly error?: string
  /** Vesk is at work on this question. */
  readonly isBeingAnswered?: boolean
  readonly createdAt: IsoTime
  readonly proposals: readonly ChatProposalView[]
  readonly verdict?: Verdict
}

/** A change that Vesk offers. It is applied or declined by its id alone. */
export interface ChatProposalView {
  readonly id: string
  readonly kind: string
  readonly label: string
  /** For an exact preview; a screen can't send them back. */
  readonly args: Readonly<Record<string, unknown>>
  readonly state: 'offered' | 'applied' | 'declined'
  readonly targetThreadId?: string
  readonly targetSubject?: string
  /** What accepting it did. Absent, like `changed`, until then. */
  readonly result?: string
  readonly changed?: boolean
  readonly actionId?: string
  /** The proposal stays "applied" when its change has been undone. */
  readonly undone: boolean
}

export interface ChatOutcome {
  /** Absent when the question never became a turn. */
  readonly turn?: ChatTurnView
  /** The kinds of proposals that the model offered and we can't carry out. */
  readonly dropped: readonly string[]
  readonly costCents: number | null
  readonly durationMs: number
  readonly error?: string
  readonly limitReached: boolean
}

export interface ProposalOutcome {
  /** False when nothing changed, which is no failure. */
  readonly applied: boolean
  readonly summary: string
  readonly actionId?: string
  readonly error?: string
}

export interface ChatSummaryView {
  /** Absent for the conversation that belongs to no thread. */
  readonly threadId?: string
  readonly taskId?: string
  readonly subject?: string
  readonly turns: number
  readonly lastAt: IsoTime
  /** Proposals that still wait for an answer. */
  readonly offered: number
}
