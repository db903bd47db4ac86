/*
 * Reads the user's notification rules from stored JSON and builds the changed list when one is
 * added or reworded. Nothing here saves: a change returns a new array and leaves the given one
 * alone, so the caller has to store the result. Reading and writing keep the same bounds, but a
 * stored entry that breaks them is dropped, while new text that does so throws.
 */
import { randomUUID } from 'node:crypto'
import { isRecord, parseStored } from '../../stored-json.ts'

/** The user's own words on which mail should reach them away from this machine. */
export interface NotificationRuleItem {
  readonly id: string
  readonly text: string
  readonly createdAt: string
}

const MAX_RULES = 20
const MAX_CHARS = 500

export function parseNotificationRules(json: string): NotificationRuleItem[] {
  const stored = parseStored(json)
  if (!Array.isArray(stored)) return []
  // Bad entries go before the cut, so they take up no place: of 21 with one blank, 20 remain.
  return stored.flatMap(toRule).slice(0, MAX_RULES)
}

export function withNewRule(rules: readonly NotificationRuleItem[], text: string): NotificationRuleItem[] {
  const added = ruleText(text, 'Write a notification rule first.')
  if (rules.length >= MAX_RULES) throw new Error(`You can save up to ${MAX_RULES} notification rules.`)
  return [...rules, { id: randomUUID(), text: added, createdAt: new Date().toISOString() }]
}

export function withChangedRule(
  rules: readonly NotificationRuleItem[],
  id: string,
  text: string,
): NotificationRuleItem[] {
  const changed = ruleText(text, 'A notification rule cannot be empty.')
  // Without this an unknown id would give back an equal list, and the edit would be lost in
  // silence.
  if (!rules.some((rule) => rule.id === id)) throw new Error('That notification rule no longer exists.')
  return rules.map((rule) => (rule.id === id ? { ...rule, text: changed } : rule))
}

/** Gives no rule for what can't be one. */
function toRule(stored: unknown): NotificationRuleItem[] {
  if (!isRecord(stored)) return []
  const { id, text, createdAt } = stored
  if (typeof id !== 'string' || typeof text !== 'string' || typeof createdAt !== 'string') return []
  const trimmed = text.trim()
  return id !== '' && trimmed !== '' && trimmed.length <= MAX_CHARS ? [{ id, text: trimmed, createdAt }] : []
}

function ruleText(text: string, refusalWhenEmpty: string): string {
  const trimmed = text.trim()
  if (trimmed === '') throw new Error(refusalWhenEmpty)
  if (trimmed.length > MAX_CHARS) throw new Error(`Notification rules are limited to ${MAX_CHARS} characters.`)
  return trimmed
}
