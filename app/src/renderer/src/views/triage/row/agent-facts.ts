import type { DraftView } from '#shared/views/drafts.ts'
import type { TriageRow } from '#shared/views/triage.ts'

/** What is known of the agents' work on a thread, from what the row has. */
export function agentFacts(item: TriageRow, drafts: readonly DraftView[]): string[] {
  const reply = drafts.find(({ kind }) => kind !== 'nudge')
  const nudge = drafts.find(({ kind }) => kind === 'nudge')
  const facts = [`confidence ${item.confidence.toFixed(2)}`]
  if (reply) facts.push(reply.state === 'approved' ? 'reply approved, not sent' : 'reply drafted, not sent')
  else if (item.category === 'needs_reply') facts.push('no reply drafted')
  if (nudge) facts.push(nudge.state === 'approved' ? 'nudge approved, not sent' : 'nudge queued')
  if (item.verdict) facts.push(item.verdict === 'good' ? 'you marked this good call' : 'you marked this wrong')
  return facts
}

/** For the button that opens a draft. */
export function draftActionLabel({ kind, stale }: Pick<DraftView, 'kind' | 'stale'>): string {
  const noun = kind === 'nudge' ? 'nudge' : 'draft'
  return stale ? `Review stale ${noun}` : `Open ${noun}…`
}
