import { startOfDay } from '@tolvane/core/days.ts'
import type { Db } from '@tolvane/core/db/store.ts'
import { TriageRepo } from '@tolvane/core/repos/agents/triage.ts'

/** What waits for the user, and what the Reviewer has got through. */
export interface DayCounts {
  readonly needsDecision: number
  readonly needsReply: number
  readonly held: number
  readonly reviewedToday: number
}

export function dayCounts(db: Db, today: string): DayCounts {
  const triage = new TriageRepo(db)
  const { needs_decision: needsDecision, needs_reply: needsReply, held } = triage.counts(today)
  return { needsDecision, needsReply, held, reviewedToday: triage.judgedSince(startOfDay(today)) }
}
