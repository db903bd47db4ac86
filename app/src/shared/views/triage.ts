import type { IsoTime, Verdict } from './values.ts'

export type TriageCategory = 'needs_decision' | 'needs_reply' | 'waiting' | 'fyi' | 'untracked'

export interface TriageRow {
  readonly threadId: string
  readonly subject?: string
  readonly fromName?: string
  readonly fromAddress?: string
  /** What the row was made from. */
  readonly latestMessageId?: string
  readonly messageCount: number
  readonly lastMessageAt?: IsoTime
  /** 0 to 100. */
  readonly urgencyScore: number
  readonly category: TriageCategory
  /** 0 to 1. */
  readonly confidence: number
  readonly reasoning?: string
  /** The Reviewer was not sure and leaves it to the user. */
  readonly held: boolean
  /** A matter of safety: it may alert in quiet hours. */
  readonly safety: boolean
  /** As the Reviewer wrote it down: a day or a time. */
  readonly deadlineAt?: string
  readonly classificationId: string
  readonly actionId?: string
  /** The judgement, or what the user has done to the thread since. */
  readonly undoableActionId?: string
  readonly verdict?: Verdict
}

/** A held thread counts as held only, so `all` is the sum of the others. */
export interface TriageCounts extends Readonly<Record<TriageCategory, number>> {
  readonly all: number
  readonly held: number
}

/** The labels that the Sorter has given, the most used first. */
export interface RouteCountsView {
  readonly branches: readonly RouteCount[]
  readonly vendors: readonly RouteCount[]
}

export interface RouteCount {
  readonly name: string
  readonly threads: number
}
