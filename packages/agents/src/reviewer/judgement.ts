import { statusFor, type TriageCategory } from '@tolvane/core/repos/agents/classification.ts'
import type { NotificationRule } from './reviewer-prompt.ts'

/** What the model says of one thread, in the words of its schema. */
export interface Judgement {
  readonly urgency_score: number
  readonly category: TriageCategory
  readonly confidence: number
  readonly reasoning: string
  /** A day or a time in the model's own form. Nobody has checked it. */
  readonly reply_by: string | null
  readonly safety: boolean
  readonly matched_notification_rule_ids: readonly string[]
}

/** Reads one entry of an answer. Without a score, a confidence and a category it is of no use. */
export function readJudgement(answer: unknown, rules: readonly NotificationRule[]): Judgement {
  const given = (answer ?? {}) as Readonly<Record<keyof Judgement, unknown>>
  const { urgency_score, category, confidence, reasoning, reply_by, matched_notification_rule_ids: matched } = given
  if (!Number.isFinite(urgency_score) || !Number.isFinite(confidence) || !isCategory(category)) {
    throw new Error('Reviewer returned an unusable classification.')
  }
  const known = rules.map(({ id }) => id)
  return {
    urgency_score: Math.round(within(urgency_score as number, 100)),
    category,
    confidence: within(confidence as number, 1),
    reasoning: typeof reasoning === 'string' ? reasoning : '',
    reply_by: typeof reply_by === 'string' && reply_by !== '' ? reply_by : null,
    safety: given.safety === true,
    matched_notification_rule_ids: [...new Set(Array.isArray(matched) ? matched : [])].filter((id) =>
      known.includes(id),
    ),
  }
}

function isCategory(value: unknown): value is TriageCategory {
  return typeof value === 'string' && Object.hasOwn(statusFor, value)
}

function within(value: number, max: number): number {
  return Math.min(max, Math.max(0, value))
}
