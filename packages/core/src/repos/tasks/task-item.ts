import type { Db } from '../../db/store.ts'
import { NUDGE_WAITS } from '../compose/nudges.ts'
import { fromNewestMessage, latestParty } from '../mail/newest-message.ts'

/** Whether a task is finished is told by the time of its completion, not by its status. */
export type TaskStatus = 'open' | 'assigned' | 'draft_ready' | 'needs_decision' | 'nudge_queued' | 'done'

export interface TaskRow {
  readonly id: string
  readonly title: string
  readonly source_message_id: string | null
  readonly thread_id: string | null
  /** Who owes it; null is the user. */
  readonly owner: string | null
  /** A day, or a date with a time, as it was entered. */
  readonly due_at: string | null
  readonly status: TaskStatus
  readonly action_id: string | null
  readonly created_at: string
  readonly completed_at: string | null
  /** The working description. What has happened meanwhile stands in notes. */
  readonly details: string | null
}

/** A task with the mail that it came from. */
export interface TaskItem {
  readonly id: string
  readonly title: string
  readonly threadId: string | null
  readonly threadSubject: string | null
  readonly sourceMessageId: string | null
  readonly sourcePreview: string | null
  readonly sourceReceivedAt: string | null
  /** Whose mail it came from, which says nothing about who owes it. */
  readonly from: string | null
  readonly owner: string | null
  readonly dueAt: string | null
  readonly status: TaskStatus
  readonly createdAt: string
  readonly completedAt: string | null
  readonly actionId: string | null
  readonly safety: boolean
  readonly details: string | null
}

interface StoredItem extends Omit<TaskItem, 'safety'> {
  readonly safety: number
}

/** Whose mail the task came from. Where that isn't known, whom its thread is with. */
export const TASK_SENDER = `
  coalesce(
    (SELECT coalesce(from_name, from_address) FROM message WHERE message.id = task.source_message_id),
    ${latestParty('task.thread_id')}
  )`

export const TASK_SAFETY = `
  EXISTS (
    SELECT 1 FROM classification
     WHERE classification.thread_id = task.thread_id AND superseded_by IS NULL AND safety = 1
  )`

/** A nudge that was sent or discarded no longer waits. The stored status still tells the Chaser that it has asked. */
export const TASK_STATUS = `
  CASE WHEN task.status <> 'nudge_queued' OR ${NUDGE_WAITS} THEN task.status
       WHEN task.owner IS NULL THEN 'open' ELSE 'assigned' END`

export interface PickTasks {
  readonly where: string
  readonly order: string
  readonly values?: Readonly<Record<string, unknown>>
  /** Negative: all of them. */
  readonly limit?: number
}

/** The tasks that the columns of `task` pick. Only those that are picked get their mail looked up. */
export function readItems(db: Db, { where, order, values, limit = -1 }: PickTasks): TaskItem[] {
  const items = db.prepare<unknown[], StoredItem>(`
    SELECT task.id, task.title, task.thread_id AS threadId, thread.subject AS threadSubject,
           task.source_message_id AS sourceMessageId,
           coalesce(source.preview, ${fromNewestMessage('preview', 'task.thread_id')}) AS sourcePreview,
           coalesce(source.received_at, ${fromNewestMessage('received_at', 'task.thread_id')}) AS sourceReceivedAt,
           ${TASK_SENDER} AS "from",
           task.owner, task.due_at AS dueAt, ${TASK_STATUS} AS status, task.created_at AS createdAt,
           task.completed_at AS completedAt, task.action_id AS actionId, task.details, ${TASK_SAFETY} AS safety
      FROM (SELECT rowid, * FROM task WHERE ${where} ORDER BY ${order} LIMIT @limit) AS task
      LEFT JOIN thread ON thread.id = task.thread_id
      LEFT JOIN message AS source ON source.id = task.source_message_id
     ORDER BY ${order}
  `)
  return items.all({ ...values, limit }).map((item) => ({
    ...item,
    threadSubject: item.threadSubject?.trim() || null,
    safety: item.safety === 1,
  }))
}
