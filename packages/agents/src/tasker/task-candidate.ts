import { dueDay } from '@tolvane/core/days.ts'
import type { TaskStatus } from '@tolvane/core/repos/tasks/task-item.ts'
import { clipped } from '@tolvane/core/text/text-start.ts'
import { confidenceIn, trimmed } from '../pass/answer-fields.ts'
import { normaliseName, readPerson } from '../thread/person.ts'

/** A commitment that the model found. */
export interface TaskCandidate {
  readonly title: string
  /** Null: the user's own. */
  readonly owner: string | null
  readonly due_at: string | null
  readonly needs_decision: boolean
  readonly confidence: number
  readonly evidence: string
}

const MAX_TITLE_CHARS = 140

const GENERIC_SELF = ['you', 'yourself', 'me', 'myself', 'self', 'us', 'we']

/** The words by which a model means the user, whose own names and addresses are `ownNames`. */
export function selfTerms(role = '', ownNames: readonly (string | null)[] = []): string[] {
  const name = normaliseName(role)
  return [...GENERIC_SELF, ...(name ? [name, `the ${name}`] : []), ...ownNames.map((own) => normaliseName(own ?? ''))]
}

/** One entry that can't be used costs the others nothing. */
export function coerceList(answer: unknown, selfWords: readonly string[]): TaskCandidate[] {
  const { tasks } = (answer ?? {}) as { readonly tasks?: unknown }
  return Array.isArray(tasks) ? tasks.flatMap((task) => coerce(task, selfWords) ?? []) : []
}

export function statusFor({ needs_decision, owner }: Pick<TaskCandidate, 'needs_decision' | 'owner'>): TaskStatus {
  if (needs_decision) return 'needs_decision'
  return owner === null ? 'open' : 'assigned'
}

function coerce(task: unknown, selfWords: readonly string[]): TaskCandidate | null {
  const given = (task ?? {}) as Readonly<Record<keyof TaskCandidate, unknown>>
  const title = trimmed(given.title)
  if (title === '') return null
  return {
    title: clipped(title, MAX_TITLE_CHARS),
    owner: normaliseOwner(given.owner, selfWords),
    due_at: normaliseDue(given.due_at),
    needs_decision: given.needs_decision === true,
    confidence: confidenceIn(given.confidence),
    evidence: typeof given.evidence === 'string' ? given.evidence : '',
  }
}

/** Without the address behind a name, which a model takes over from the mail one time and not the next. */
export function normaliseOwner(owner: unknown, selfWords: readonly string[]): string | null {
  const { name, address } = readPerson(trimmed(owner))
  const isUser = [name, address].some((word) => word !== '' && selfWords.includes(normaliseName(word)))
  return isUser ? null : name || address || null
}

/** As the model wrote it, if it names a day at all. "In 2 weeks" doesn't. */
export function normaliseDue(due: unknown): string | null {
  const text = trimmed(due)
  const isDay = /^\d{4}-\d\d-\d\d$/.test(text) // the user sees what the mail says, though there be no such day
  return isDay || dueDay(text) !== null ? text : null
}
