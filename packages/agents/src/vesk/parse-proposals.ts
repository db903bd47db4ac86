import { addDays } from '@tolvane/core/days.ts'
import { TRIAGE_CATEGORIES } from '@tolvane/core/repos/agents/classification.ts'
import { MEMORY_CATEGORIES, MEMORY_CONFIDENCES } from '@tolvane/core/repos/agents/memory.ts'
import { isRecord } from '@tolvane/core/stored-json.ts'
import { trimmed } from '../pass/answer-fields.ts'
import { PROPOSAL_KINDS, type ProposalArgs, type ProposalKind, SNOOZE_DAYS } from './proposal-kinds.ts'

export interface ParsedProposal {
  readonly kind: ProposalKind
  readonly label: string
  readonly args: ProposalArgs[ProposalKind]
}

const MAX_LABEL_CHARS = 120

type Item = Readonly<Record<string, unknown>>

/**
 * Keeps the offers that say exactly what would be done, the first of each kind. `dropped` names the others: the user
 * should see that something was offered and refused, rather than fewer buttons.
 */
export function parseProposals(value: unknown): { proposals: ParsedProposal[]; dropped: string[] } {
  const proposals = new Map<ProposalKind, ParsedProposal>()
  const dropped: string[] = []
  for (const item of Array.isArray(value) ? value : []) {
    const name = nameOf(item)
    const kind = PROPOSAL_KINDS.find((known) => known === name)
    const label = kind && trimmed(item.label)
    const args = kind && label ? argsFor[kind](item) : null
    if (!kind || !label || !args) dropped.push(name)
    else if (!proposals.has(kind)) proposals.set(kind, { kind, label: label.slice(0, MAX_LABEL_CHARS), args })
  }
  return { proposals: [...proposals.values()], dropped }
}

function nameOf(item: unknown): string {
  if (typeof item !== 'object' || item === null) return '(unreadable)'
  return isRecord(item) && typeof item.kind === 'string' ? item.kind : '(unnamed)'
}

type ArgsReaders = { readonly [Kind in ProposalKind]: (item: Item) => ProposalArgs[Kind] | null }

/** Null: something is missing that the kind can't do without, or isn't one of the words for it. */
export const argsFor: ArgsReaders = {
  remember_rule: ({ text }) => complete({ text: textOf(text) }),
  remember_fact: ({ statement, category, confidence }) =>
    complete({
      statement: textOf(statement),
      category: oneOf(MEMORY_CATEGORIES, category),
      confidence: oneOf(MEMORY_CONFIDENCES, confidence) ?? 'high',
    }),
  refile: ({ category, reason }) => complete({ category: oneOf(TRIAGE_CATEGORIES, category), reason: textOf(reason) }),
  hide: () => ({}),
  snooze: ({ until }) => complete({ until: oneOf(SNOOZE_DAYS, until) }),
  complete: () => ({}),
  mark_unread: () => ({}),
  new_task: ({ title, owner, due_at }) => {
    const named = complete({ title: textOf(title) })
    return named && { ...named, owner: textOf(owner), dueAt: isoDate(due_at) }
  },
  draft_reply: ({ draft_instructions }) => ({ instructions: textOf(draft_instructions) }),
  find_tasks: () => ({}),
  update_task_details: ({ details }) => complete({ details: nullOr(textOf, details) }),
  add_task_note: ({ note_body }) => complete({ body: textOf(note_body) }),
  set_task_owner: ({ owner }) => complete({ owner: nullOr(textOf, owner) }),
  set_task_due: ({ due_at }) => complete({ dueAt: nullOr(isoDate, due_at) }),
  complete_task: () => ({}),
  reopen_task: () => ({}),
}

/** A day as it stands, or the instant that a time means. */
export function isoDate(value: unknown): string | undefined {
  const text = trimmed(value)
  const [, day, time] = /^(\d{4}-\d\d-\d\d)(T\d\d:\d\d.*)?$/.exec(text) ?? []
  if (!day || addDays(day, 0) !== day) return undefined // `Date` would take February 30 for March 2
  const instant = new Date(text)
  if (Number.isNaN(instant.getTime())) return undefined
  return time ? instant.toISOString() : day
}

function textOf(value: unknown): string | undefined {
  return trimmed(value) || undefined
}

function oneOf<Word extends string>(words: readonly Word[], value: unknown): Word | undefined {
  return words.find((word) => word === trimmed(value))
}

/** Null says something of its own. A field that isn't there says nothing. */
function nullOr(read: (value: unknown) => string | undefined, value: unknown): string | null | undefined {
  return value === null ? null : read(value)
}

function complete<Args extends object>(args: Args): Complete<Args> | null {
  return Object.values(args).includes(undefined) ? null : (args as Complete<Args>)
}

type Complete<Args> = { [Name in keyof Args]: Exclude<Args[Name], undefined> }
