export const TRIAGE_CATEGORIES = ['needs_decision', 'needs_reply', 'waiting', 'fyi', 'untracked'] as const

export type TriageCategory = (typeof TRIAGE_CATEGORIES)[number]

export type ThreadStatus = 'active' | 'awaiting_me' | 'waiting' | 'completed'

/** What a thread becomes when it is filed under the category. */
export const statusFor: Readonly<Record<TriageCategory, ThreadStatus>> = {
  needs_decision: 'awaiting_me',
  needs_reply: 'awaiting_me',
  waiting: 'waiting',
  fyi: 'active',
  untracked: 'active',
}

/**
 * One judgement of a thread. A later one takes its place, and new mail retires it. Only the current one counts, and a
 * thread has one or none.
 */
export interface ClassificationRow {
  readonly id: string
  readonly thread_id: string
  readonly agent: string
  /** 0 to 100. */
  readonly urgency_score: number
  readonly category: TriageCategory
  /** 0 to 1. */
  readonly confidence: number
  readonly reasoning: string | null
  /** 1: the agent was not sure enough, so its category is only a guess and the user decides. */
  readonly held: number
  /** By when an answer is wanted, in the agent's words: a day or a time. */
  readonly deadline_at: string | null
  readonly action_id: string | null
  /** What took its place, or its own id when new mail retired it. Null while it is current. */
  readonly superseded_by: string | null
  readonly created_at: string
  readonly safety: number
}

export interface NewClassification {
  readonly threadId: string
  readonly agent?: string
  readonly urgencyScore: number
  readonly category: TriageCategory
  readonly confidence: number
  readonly reasoning?: string | null
  readonly held?: boolean
  readonly deadlineAt?: string | null
  readonly actionId?: string | null
  readonly safety?: boolean
}
