import type {
  CalendarEntryKind,
  CalendarEntryView,
  CalendarKindCounts,
  CalendarRangeView,
} from '#shared/views/calendar.ts'
import type { LocalDay } from '#shared/views/values.ts'
import { timeLabel } from './calendar-model.ts'

/** The kinds of entries that can be shown or left out, in the order in which they are stored. */
export const FILTERS: readonly { readonly kind: CalendarEntryKind; readonly label: string }[] = [
  { kind: 'task', label: 'My tasks' },
  { kind: 'follow_up', label: 'Follow-ups' },
  { kind: 'mail_deadline', label: 'Mail dates' },
  { kind: 'snooze', label: 'Snoozed' },
]

export function toggledKinds(kinds: readonly CalendarEntryKind[], toggled: CalendarEntryKind): CalendarEntryKind[] {
  return FILTERS.map(({ kind }) => kind).filter((kind) => kinds.includes(kind) !== (kind === toggled))
}

const KIND_LABEL: Readonly<Record<CalendarEntryKind, string>> = {
  task: 'Task',
  follow_up: 'Follow-up',
  mail_deadline: 'Mail deadline',
  snooze: 'Returns to Triage',
}

/** Tasks move, and what waits for others without a date becomes one. The dates of mail stay with their mail. */
export function canPlan({ completedAt, taskId, kind, day }: CalendarEntryView): boolean {
  return completedAt === null && (taskId !== null || (kind === 'follow_up' && day === null))
}

/** A snoozed thread is never late: on its day it returns by itself. */
export function isOverdue({ day, completedAt, kind }: CalendarEntryView, today: LocalDay): boolean {
  return day !== null && day < today && completedAt === null && kind !== 'snooze'
}

/** What stands under the title of a card. */
export function cardLine({ dueAt, meta, kind, status }: CalendarEntryView): string {
  const line = timeLabel(dueAt) ?? (meta || KIND_LABEL[kind])
  return status === 'nudge_queued' ? `${line} · nudge queued` : line
}

/** The entries that were read, and how many there are with those that the store has not handed out. */
export interface EntryList {
  readonly entries: readonly CalendarEntryView[]
  readonly total: number
}

export interface CalendarLists {
  readonly entries: EntryList
  readonly overdue: EntryList
  readonly unscheduled: EntryList
}

/** What was read, without the kinds that are switched off. */
export function listsOf(range: CalendarRangeView, kinds: readonly CalendarEntryKind[]): CalendarLists {
  const listOf = (entries: readonly CalendarEntryView[], counts: CalendarKindCounts): EntryList => ({
    entries: entries.filter(({ kind }) => kinds.includes(kind)),
    total: totalFor(counts, kinds),
  })
  return {
    entries: listOf(range.entries, range.entriesByKind),
    overdue: listOf(range.overdue, range.overdueByKind),
    unscheduled: listOf(range.unscheduled, range.unscheduledByKind),
  }
}

function totalFor(counts: CalendarKindCounts, kinds: readonly CalendarEntryKind[]): number {
  return kinds.reduce((total, kind) => total + counts[kind], 0)
}

export function allEntries({ entries, overdue, unscheduled }: CalendarRangeView): readonly CalendarEntryView[] {
  return [...entries, ...overdue, ...unscheduled]
}
