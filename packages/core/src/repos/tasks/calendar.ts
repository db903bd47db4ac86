import { DUE_DAY_SQL, localDay } from '../../days.ts'
import type { Db } from '../../db/store.ts'
import { lastUndoable } from '../agents/last-undoable.ts'
import { latestParty } from '../mail/newest-message.ts'
import {
  type BareEntry,
  type CalendarEntry,
  type CalendarEntryKind,
  classificationEntry,
  compareEntries,
  type DatedTask,
  type DatedThread,
  type SnoozedThread,
  snoozeEntry,
  taskEntry,
  withParty,
} from './calendar-entries.ts'
import { TASK_SAFETY, TASK_SENDER, TASK_STATUS } from './task-item.ts'

export interface CalendarRequest {
  readonly startDay: string
  /** The first day after the range. */
  readonly endDay: string
  readonly includeCompleted: boolean
  readonly now?: Date
}

export type CalendarKindCounts = Readonly<Record<CalendarEntryKind, number>>

/** Each list is cut to a bounded length. The counts beside it are not. */
export interface CalendarRange {
  readonly startDay: string
  readonly endDay: string
  readonly entries: readonly CalendarEntry[]
  readonly entriesTotal: number
  readonly entriesByKind: CalendarKindCounts
  /** What was due before today and before the range. */
  readonly overdue: readonly CalendarEntry[]
  readonly overdueTotal: number
  readonly overdueByKind: CalendarKindCounts
  readonly unscheduled: readonly CalendarEntry[]
  readonly unscheduledTotal: number
  readonly unscheduledByKind: CalendarKindCounts
}

export const CALENDAR_ENTRY_LIMIT = 1000
const SIDE_LIST_LIMIT = 100

/** Tasks, deadlines of mail and snoozed threads, laid out by day. All of them stay where they are kept. */
export class CalendarRepo {
  readonly #db: Db

  constructor(db: Db) {
    this.#db = db
  }

  range({ startDay, endDay, includeCompleted, now = new Date() }: CalendarRequest): CalendarRange {
    const today = localDay(now)
    const openTasks = this.#openTasks().map(taskEntry)
    const completedTasks = includeCompleted ? this.#completedTasks(startDay, endDay).map(taskEntry) : []
    const deadlines = withoutTasks(this.#deadlines().map(classificationEntry), openTasks)
    const snoozes = this.#snoozedThreads(today).map(snoozeEntry)

    const all = [...openTasks, ...completedTasks, ...deadlines, ...snoozes].sort(compareEntries)
    const entries = all.filter(({ day }) => day !== null && day >= startDay && day < endDay)
    const open = all.filter(({ completedAt }) => completedAt === null)
    const overdue = open.filter(({ day, kind }) => day !== null && day < startDay && day < today && kind !== 'snooze')
    const unscheduled = open.filter(({ day }) => day === null)
    return {
      startDay,
      endDay,
      entries: this.#whole(entries.slice(0, CALENDAR_ENTRY_LIMIT)),
      entriesTotal: entries.length,
      entriesByKind: countByKind(entries),
      overdue: this.#whole(overdue.slice(0, SIDE_LIST_LIMIT)),
      overdueTotal: overdue.length,
      overdueByKind: countByKind(overdue),
      unscheduled: this.#whole(unscheduled.slice(0, SIDE_LIST_LIMIT)),
      unscheduledTotal: unscheduled.length,
      unscheduledByKind: countByKind(unscheduled),
    }
  }

  #openTasks(): DatedTask[] {
    return this.#db
      .prepare<[], DatedTask>(`${SELECT_TASK} WHERE completed_at IS NULL ORDER BY created_at, task.rowid`)
      .all()
  }

  /** Completed ones show on their day only, so there is no need for the others. */
  #completedTasks(startDay: string, endDay: string): DatedTask[] {
    const completed = this.#db.prepare<[string, string], DatedTask>(`
      ${SELECT_TASK}
       WHERE completed_at IS NOT NULL AND ${DUE_DAY_SQL} >= ? AND ${DUE_DAY_SQL} < ?
       ORDER BY completed_at DESC, task.rowid DESC
    `)
    return completed.all(startDay, endDay)
  }

  /** Only what waits for somebody else is of interest without a deadline. */
  #deadlines(): DatedThread[] {
    const deadlines = this.#db.prepare<[], DatedThread>(`
      SELECT classification.id, thread.id AS threadId, thread.subject, classification.category,
             classification.held, classification.deadline_at AS deadlineAt,
             classification.safety, classification.action_id AS actionId, thread.last_message_at AS lastMessageAt
        FROM classification JOIN thread ON thread.id = classification.thread_id
       WHERE classification.id IN (
               SELECT classification_id FROM speed_triage
                WHERE attention < 2 AND is_shown = 1 AND (category = 'waiting' OR deadline_at IS NOT NULL)
             )
       ORDER BY classification.rowid
    `)
    return deadlines.all()
  }

  #snoozedThreads(today: string): SnoozedThread[] {
    const snoozed = this.#db.prepare<[string], SnoozedThread>(`
      SELECT thread.id AS threadId, thread.subject, thread.snoozed_until AS until,
             thread.last_message_at AS lastMessageAt
        FROM thread
       WHERE thread.snoozed_until >= ? AND thread.status <> 'completed' AND thread.hidden_at IS NULL
         AND thread.message_count > 0
       ORDER BY thread.snoozed_until, thread.rowid
    `)
    return snoozed.all(today)
  }

  /** What takes a look into other tables for each entry. */
  #whole(entries: readonly BareEntry[]): CalendarEntry[] {
    const undoable = this.#db.prepare<unknown[], string | null>(`SELECT ${lastUndoable('@threadId', '@actionId')}`)
    const ofTask = this.#db.prepare<[string], string | null>(`SELECT ${TASK_SENDER} FROM task WHERE id = ?`).pluck()
    const ofThread = this.#db.prepare<[string | null], string | null>(`SELECT ${latestParty('?')}`).pluck()
    return entries.map((bare) => {
      const { threadId, taskId } = bare
      const entry = taskId === null ? { ...bare, actionId: undoable.pluck().get(bare) ?? null } : bare
      if (entry.meta !== null) return withParty(entry, null)
      const party = taskId === null ? ofThread.get(threadId) : ofTask.get(taskId)
      return withParty(entry, party ?? null)
    })
  }
}

const SELECT_TASK = `
  SELECT task.id, title, thread_id AS threadId, owner, due_at AS dueAt, ${TASK_STATUS} AS status,
         completed_at AS completedAt, ${TASK_SAFETY} AS safety, action_id AS actionId
    FROM task`

/** An open task says the same as the deadline of its mail on that day. */
function withoutTasks(deadlines: readonly BareEntry[], openTasks: readonly BareEntry[]): BareEntry[] {
  const onThreadAndDay = ({ threadId, day }: BareEntry) => `${threadId} ${day}`
  const covered = new Set(openTasks.map(onThreadAndDay))
  return deadlines.filter(
    (deadline) => (deadline.day !== null || deadline.kind === 'follow_up') && !covered.has(onThreadAndDay(deadline)),
  )
}

function countByKind(entries: readonly BareEntry[]): CalendarKindCounts {
  const counts = { task: 0, follow_up: 0, mail_deadline: 0, snooze: 0 }
  for (const { kind } of entries) counts[kind]++
  return counts
}
