/*
 * Turns the answers about one thread into a judgement, or into a fallback that says why they can't
 * decide. The checks run from the shape of the answers to their certainty, then to the
 * notification rules and last to whether they fit together, and the first that fails ends the
 * work.
 */
import type { JevAnswer } from '@tolvane/providers/jev-answers.ts'
import type { JevResult } from '@tolvane/providers/jev-client.ts'
import { type Judgement, readCategory } from '../reviewer/judgement.ts'
import type { NotificationRule } from '../reviewer/reviewer-prompt.ts'
import type { HybridDecision } from './hybrid-decision.ts'
import { isYes, uncertain } from './jev-questions.ts'
import { URGENCY_ANCHORS } from './urgency-scale.ts'

/** What the service's answers about one thread amount to. They decide it only if they are sure and agree. */
export function reviewDecision(
  result: JevResult,
  rules: readonly NotificationRule[],
  threshold: number,
): HybridDecision<Judgement> {
  const answers: Readonly<Record<string, JevAnswer | undefined>> = result.answers
  const { category: filed, urgency, safety, deadline } = answers
  const category = filed?.type === 'choice' ? readCategory(filed.choice) : null
  if (filed?.type !== 'choice' || !category || urgency?.type !== 'score')
    return { fallback: 'invalid_response', result }
  if (safety?.type !== 'noul' || deadline?.type !== 'noul') return { fallback: 'invalid_response', result }

  const confidence = Math.min(filed.confidence, urgency.confidence)
  if (confidence < threshold || uncertain(safety.noul) || uncertain(deadline.noul)) {
    return { fallback: 'uncertain', result }
  }
  // Answers belong to rules by position. A missing answer stays null and leads to the fallback, so
  // it is not mistaken for a rule that doesn't match.
  const matches = rules.map((_, index) => {
    const match = answers[notificationQuestion(index)]
    return match?.type === 'noul' ? match.noul : null
  })
  if (matches.some((match) => match === null || uncertain(match))) return { fallback: 'notification_uncertain', result }

  // This is the expected value over all levels, not the likeliest level: halves on levels 0 and 2
  // give 15. It is rounded before the comparisons below, so 29.5 already counts as 30.
  const score = Math.round(
    URGENCY_ANCHORS.reduce((sum, anchor, level) => sum + anchor * (urgency.probabilities[level] ?? 0), 0),
  )
  const isSafety = isYes(safety.noul)
  const hasDeadline = isYes(deadline.noul)
  // The limits are anchors of the scale: 30 is where a reply is needed, 55 where a decision is.
  const isContradictory =
    (category === 'untracked' && (score >= 30 || isSafety || hasDeadline)) ||
    (category === 'fyi' && score >= 55) ||
    (isSafety && score < 55)
  if (isContradictory) return { fallback: 'contradictory', result }

  // Safety or a deadline drops the fixed summary even for fyi, which leaves the reasoning empty
  // and sets enrich.
  const summary = isSafety || hasDeadline ? undefined : SUMMARIES[category]
  return {
    value: {
      category,
      urgency_score: score,
      confidence,
      safety: isSafety,
      reasoning: summary ?? '',
      reply_by: null,
      matched_notification_rule_ids: rules.filter((_, index) => isYes(matches[index] ?? 0)).map(({ id }) => id),
    },
    enrich: summary === undefined,
    result,
  }
}

export function notificationQuestion(index: number): string {
  return `notification_${index}`
}

/** Mail that needs nothing of the user needs no explanation either. */
const SUMMARIES: Readonly<Partial<Record<Judgement['category'], string>>> = {
  fyi: 'Informational; no response needed. (Classification summary)',
  untracked: 'Bulk or automated mail; nothing to track. (Classification summary)',
}
