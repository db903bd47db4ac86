import type { TaskStatus } from './tasks.ts'
import type { IsoTime, LocalDay } from './values.ts'

/** "follow_up": somebody else owes it. "snooze": the day on which a thread returns to Triage. */
export type CalendarEntryKind = 'task' | 'follow_up' | 'mail_deadline' | 'snooze'

export interface CalendarEntryView {
  readonly id: string
  readonly kind: CalendarEntryKind
  /** Null for what has no date. */
  readonly day: LocalDay | null
  readonly title: string
  readonly taskId: string | null
  readonly threadId: string | null
  readonly owner: string | null
  readonly dueAt: string | null
  readonly status: TaskStatus | null
  readonly completedAt: IsoTime | null
  /** One short line of context. */
  readonly meta: string | null
  readonly safety: boolean
  readonly actionId: string | null
  /** The newest message of a thread that stands here by itself; null for a task. */
  readonly lastMessageAt: IsoTime | null
}

export interface CalendarRangeRequest {
  readonly startDay: LocalDay
  /** The first day after the range, at most 62 days after its start. */
  readonly endDay: LocalDay
  readonly includeCompleted: boolean
}

export type CalendarKindCounts = Readonly<Record<CalendarEntryKind, number>>

/** Each list is cut to a bounded length; the counts beside it are not. */
export interface CalendarRangeView {
  readonly startDay: LocalDay
  readonly endDay: LocalDay
  readonly entries: readonly CalendarEntryView[]
  readonly entriesTotal: number
  readonly entriesByKind: CalendarKindCounts
  readonly overdue: readonly CalendarEntryView[]
  readonly overdueTotal: number
  readonly overdueByKind: CalendarKindCounts
  readonly unscheduled: readonly CalendarEntryView[]
  readonly unscheduledTotal: number
  readonly unscheduledByKind: CalendarKindCounts
}
