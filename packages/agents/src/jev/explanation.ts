import { trimmed } from '../pass/answer-fields.ts'

/**
 * The decision with the other model's explanation and deadline. All else stays as it was decided. Null: there is no
 * explanation, or the deadline is none.
 */
export function explained(decision: object, answer: object): object | null {
  const { reasoning, reply_by } = answer as { readonly reasoning?: unknown; readonly reply_by?: unknown }
  const deadline = reply_by === '' ? null : reply_by
  if (trimmed(reasoning) === '' || !(deadline === null || isDeadline(deadline))) return null
  return { ...decision, reasoning, reply_by: deadline }
}

/** A day, or a time that begins with one. */
function isDeadline(value: unknown): boolean {
  return typeof value === 'string' && /^\d{4}-\d\d-\d\d(T|$)/.test(value) && !Number.isNaN(Date.parse(value))
}
