import { statusFor, type TriageCategory } from '@tolvane/core/repos/agents/classification.ts'
import { trimmed } from '../pass/answer-fields.ts'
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
  const { urgency_score, confidence, reasoning, reply_by, matched_notification_rule_ids: matched } = given
  const category = readCategory(given.category)
  if (!Number.isFinite(urgency_score) || !Number.isFinite(confidence) || !category) {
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

/** A model that was only told the names also writes them as people do: "FYI", "Needs reply". */
export function readCategory(value: unknown): TriageCategory | null {
  const name = trimmed(value)
    .toLowerCase()
    .replace(/[\s-]+/g, '_')
  return Object.hasOwn(statusFor, name) ? (name as TriageCategory) : null
}

function within(value: number, max: number): number {
  return Math.min(max, Math.max(0, value))
}
