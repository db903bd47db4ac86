import { dueDay } from '../../days.ts'
import type { TriageCategory } from '../agents/classification.ts'
import type { TaskStatus } from './task-item.ts'

/** "follow_up": somebody else owes it. "snooze": the day on which a thread returns to Triage. */
export type CalendarEntryKind = 'task' | 'follow_up' | 'mail_deadline' | 'snooze'

export interface CalendarEntry {
  readonly id: string
  readonly kind: CalendarEntryKind
  /** Null for what has no date. */
  readonly day: string | null
  readonly title: string
  readonly taskId: string | null
  readonly threadId: string | null
  readonly owner: string | null
  /** What the day was read from. */
  readonly dueAt: string | null
  readonly status: TaskStatus | null
  readonly completedAt: string | null
  /** One short line of context. */
  readonly meta: string
  readonly safety: boolean
  readonly actionId: string | null
  /** The newest message of a thread that stands here by itself, so that what comes later is not closed unseen. */
  readonly lastMessageAt: string | null
}

/** Who an entry is with takes a look into the mail, so it is found out for those that are shown. Null: not yet. */
export interface BareEntry extends Omit<CalendarEntry, 'meta'> {
  readonly meta: string | null
}

export interface DatedTask {
  readonly id: string
  readonly title: string
  readonly threadId: string | null
  readonly owner: string | null
  readonly dueAt: string | null
  readonly status: TaskStatus
  readonly completedAt: string | null
  readonly safety: number
  readonly actionId: string | null
}

/** A current classification whose thread waits for somebody. */
export interface DatedThread {
  readonly id: string
  readonly threadId: string
  readonly subject: string | null
  readonly category: TriageCategory
  readonly held: number
  readonly deadlineAt: string | null
  readonly safety: number
  readonly actionId: string | null
  readonly lastMessageAt: string | null
}

export interface SnoozedThread {
  readonly threadId: string
  readonly subject: string | null
  readonly lastMessageAt: string | null
  readonly until: string
}

export function taskEntry(task: DatedTask): BareEntry {
  return {
    id: `task:${task.id}`,
    kind: task.owner === null ? 'task' : 'follow_up',
    day: dayOf(task.dueAt),
    title: task.title,
    taskId: task.id,
    threadId: task.threadId,
    owner: task.owner,
    dueAt: task.dueAt,
    status: task.status,
    completedAt: task.completedAt,
    meta: task.owner,
    safety: task.safety === 1,
    actionId: task.actionId,
    lastMessageAt: null,
  }
}

export function classificationEntry(thread: DatedThread): BareEntry {
  const isWaiting = thread.category === 'waiting'
  return {
    ...threadEntry(thread),
    id: `classification:${thread.id}`,
    kind: isWaiting ? 'follow_up' : 'mail_deadline',
    day: dayOf(thread.deadlineAt),
    dueAt: thread.deadlineAt,
    meta: isWaiting ? null : deadlineMeaning(thread),
    safety: thread.safety === 1,
    actionId: thread.actionId,
  }
}

export function snoozeEntry(thread: SnoozedThread): BareEntry {
  return {
    ...threadEntry(thread),
    id: `snooze:${thread.threadId}`,
    kind: 'snooze',
    day: thread.until,
    dueAt: thread.until,
    meta: null,
    safety: false,
    actionId: null,
  }
}

/** `party` is the one who wrote, or null when there is no mail. */
export function withParty(entry: BareEntry, party: string | null): CalendarEntry {
  return { ...entry, meta: entry.meta ?? partyLine(entry, party) }
}

function partyLine({ kind, threadId }: BareEntry, party: string | null): string {
  if (kind === 'task') return party ?? (threadId === null ? 'Personal task' : 'Email task')
  if (kind === 'snooze') return party === null ? 'Returns to Triage' : `Returns · ${party}`
  return party === null ? 'Waiting on others' : `Waiting · ${party}`
}

const KIND_ORDER: readonly CalendarEntryKind[] = ['mail_deadline', 'task', 'follow_up', 'snooze']

const titles = new Intl.Collator()

/** By day, those without one last. Within a day by the time that is written down, then by kind and title. */
export function compareEntries(a: BareEntry, b: BareEntry): number {
  return (
    Number(a.day === null) - Number(b.day === null) ||
    compareText(a.day, b.day) ||
    compareText(a.dueAt, b.dueAt) ||
    KIND_ORDER.indexOf(a.kind) - KIND_ORDER.indexOf(b.kind) ||
    titles.compare(a.title, b.title)
  )
}

function dayOf(due: string | null): string | null {
  return due === null ? null : dueDay(due)
}

function threadEntry({ threadId, subject, lastMessageAt }: DatedThread | SnoozedThread) {
  const title = subject ?? '(no subject)'
  return { title, taskId: null, threadId, owner: null, status: null, completedAt: null, lastMessageAt }
}

function deadlineMeaning({ held, category }: DatedThread): string {
  if (held === 1) return 'Needs your review'
  return category === 'needs_reply' ? 'Reply deadline' : 'Decision deadline'
}

function compareText(a: string | null, b: string | null): number {
  const [first, second] = [a ?? '', b ?? '']
  if (first === second) return 0
  return first < second ? -1 : 1
}
