import { addDays, dueDay, localDay, weekStartOf } from '../../days.ts'
import type { TaskItem } from './task-item.ts'

export interface TaskWeek {
  /** A Monday. */
  readonly weekStart: string
  /** Monday to Friday. */
  readonly days: readonly TaskDay[]
  /** Saturday and Sunday together. */
  readonly weekend: readonly TaskItem[]
  /** What was due before the week. */
  readonly overdue: readonly TaskItem[]
  readonly undated: readonly TaskItem[]
  /** How many tasks are due after the week. */
  readonly laterCount: number
}

export interface TaskDay {
  readonly date: string
  readonly isToday: boolean
  readonly tasks: readonly TaskItem[]
}

/** Lays open tasks, the oldest first, out over a week. */
export function taskWeek(tasks: readonly TaskItem[], now: Date, weekStart = weekStartOf(now)): TaskWeek {
  const nextWeek = addDays(weekStart, 7)
  const dated = tasks.map((task) => ({ task, day: task.dueAt === null ? null : dueDay(task.dueAt) }))
  const due = (from: string, until: string) =>
    dated.flatMap(({ task, day }) => (day !== null && day >= from && day < until ? [task] : [])).sort(byDue)

  return {
    weekStart,
    days: [0, 1, 2, 3, 4].map((days) => {
      const date = addDays(weekStart, days)
      return { date, isToday: date === localDay(now), tasks: due(date, addDays(date, 1)) }
    }),
    weekend: due(addDays(weekStart, 5), nextWeek),
    overdue: due('', weekStart),
    undated: dated.flatMap(({ task, day }) => (day === null ? [task] : [])),
    laterCount: dated.filter(({ day }) => day !== null && day >= nextWeek).length,
  }
}

/** By the time that is written down, then the older task first. */
export function byDue(a: TaskItem, b: TaskItem): number {
  return compareText(a.dueAt ?? '', b.dueAt ?? '') || compareText(a.createdAt, b.createdAt)
}

function compareText(a: string, b: string): number {
  if (a === b) return 0
  return a < b ? -1 : 1
}
