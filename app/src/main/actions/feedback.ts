import type { ActionRow } from '@tolvane/core/journal.ts'
import type { Verdict } from '@tolvane/core/repos/agents/triage.ts'
import type { Services } from '../boot.ts'

/**
 * The user judges what an agent did. A note on what was wrong becomes a rule that every agent follows from then on. The
 * judgement is kept also when there is no room for another rule, which is then said.
 */
export function judgeAction(
  { journal, triage, memory }: Pick<Services, 'journal' | 'triage' | 'memory'>,
  actionId: string,
  verdict: Verdict,
  note?: string,
): void {
  const action = journal.get(actionId)
  if (!action) throw new Error(`No such action: ${actionId}`)
  const feedbackId = triage.recordFeedback(actionId, verdict, note)
  const rule = verdict === 'wrong' ? ruleFromFeedback(action, note) : null
  if (rule) memory.addRule(rule, feedbackId)
}

/** The rule that a note on a wrong action becomes. One on an answer of the assistant's corrects that answer alone. */
export function ruleFromFeedback({ type }: Pick<ActionRow, 'type'>, note = ''): string | null {
  return type === 'vesk.answer' ? null : note.trim() || null
}
