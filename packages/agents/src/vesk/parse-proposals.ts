import { addDays } from '@tolvane/core/days.ts'
import { isRecord } from '@tolvane/core/repos/stored-json.ts'
import { trimmed } from '../pass/answer-fields.ts'
import {
  CATEGORIES,
  CONFIDENCES,
  MEMORY_CATEGORIES,
  PROPOSAL_KINDS,
  type ProposalKind,
  SNOOZE_DAYS,
} from './proposal-kinds.ts'

export interface ParsedProposal {
  readonly kind: ProposalKind
  readonly label: string
  readonly args: Readonly<Record<string, string | null>>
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
    const args = kind && label ? argsFor(kind, item) : null
    if (!kind || !label || !args) dropped.push(name)
    else if (!proposals.has(kind)) proposals.set(kind, { kind, label: label.slice(0, MAX_LABEL_CHARS), args })
  }
  return { proposals: [...proposals.values()], dropped }
}

function nameOf(item: unknown): string {
  if (typeof item !== 'object' || item === null) return '(unreadable)'
  return isRecord(item) && typeof item.kind === 'string' ? item.kind : '(unnamed)'
}

/** Null: something is missing that the kind can't do without, or isn't one of the words for it. */
export function argsFor(kind: ProposalKind, item: Item): ParsedProposal['args'] | null {
  switch (kind) {
    case 'remember_rule':
      return complete({ text: textOf(item.text) })
    case 'remember_fact':
      return complete({
        statement: textOf(item.statement),
        category: oneOf(MEMORY_CATEGORIES, item.category),
        confidence: oneOf(CONFIDENCES, item.confidence) ?? 'high',
      })
    case 'refile':
      return complete({ category: oneOf(CATEGORIES, item.category), reason: textOf(item.reason) })
    case 'snooze':
      return complete({ until: oneOf(SNOOZE_DAYS, item.until) })
    case 'new_task':
      return complete({
        title: textOf(item.title),
        ...given({ owner: textOf(item.owner), dueAt: isoDate(item.due_at) }),
      })
    case 'update_task_details':
      return complete({ details: nullOr(textOf, item.details) })
    case 'add_task_note':
      return complete({ body: textOf(item.note_body) })
    case 'set_task_owner':
      return complete({ owner: nullOr(textOf, item.owner) })
    case 'set_task_due':
      return complete({ dueAt: nullOr(isoDate, item.due_at) })
    case 'draft_reply':
      return given({ instructions: textOf(item.draft_instructions) })
    case 'hide':
    case 'complete':
    case 'mark_unread':
    case 'find_tasks':
    case 'complete_task':
    case 'reopen_task':
      return {}
  }
}

/** A day that there is, as it stands, or the instant that a time means. */
export function isoDate(value: unknown): string | undefined {
  const text = trimmed(value)
  if (/^\d{4}-\d\d-\d\d$/.test(text)) return addDays(text, 0) === text ? text : undefined
  const time = /^\d{4}-\d\d-\d\dT\d\d:\d\d/.test(text) ? new Date(text) : null
  return time && !Number.isNaN(time.getTime()) ? time.toISOString() : undefined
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

type Args = Readonly<Record<string, string | null | undefined>>

function complete(args: Args): ParsedProposal['args'] | null {
  return Object.values(args).includes(undefined) ? null : given(args)
}

function given(args: Args): Record<string, string | null> {
  return Object.fromEntries(
    Object.entries(args).flatMap(([name, value]) => (value === undefined ? [] : [[name, value]])),
  )
}
