import { createHash, randomUUID } from 'node:crypto'
import { DUE_DAY_SQL, localDay, startOfDay } from '../../days.ts'
import type { Db } from '../../db/store.ts'
import { countThreadsWithWork, threadsWithWork } from '../agents/agent-work.ts'
import { ScanRepo, unscanned } from '../agents/scans.ts'
import { LIVE_DRAFT } from '../compose/draft-item.ts'
import { countAnswers, DECLINED_TODAY, NUDGE_ENDED_TODAY } from '../compose/nudges.ts'
import { withdrawNudge } from '../compose/withdrawn-drafts.ts'
import { IN_CONNECTED_MAILBOX } from '../mailbox/accounts.ts'
import { readItems, type TaskItem, type TaskRow, type TaskStatus } from './task-item.ts'
import { type TaskWeek, taskWeek } from './task-week.ts'

export interface NewTask {
  readonly title: string
  readonly sourceMessageId?: string | null
  readonly threadId?: string | null
  /** Nobody: the user's own. */
  readonly owner?: string | null
  readonly dueAt?: string | null
  readonly status?: TaskStatus
  readonly actionId?: string | null
  readonly details?: string | null
}

export interface TaskNote {
  readonly id: string
  readonly taskId: string
  readonly body: string
  readonly createdAt: string
}

export interface TaskDetail extends TaskItem {
  /** The oldest first. */
  readonly notes: readonly TaskNote[]
}

/** A task of the Tasker's, as it wrote it down. */
export interface MadeTask {
  readonly title: string
  readonly owner: string | null
  readonly dueAt: string | null
  /** Nobody has undone its making. */
  readonly isStanding: boolean
}

export type TaskGroup = 'mine' | 'delegated' | 'overdue' | 'done'

export interface TaskCounts extends Readonly<Record<TaskGroup, number>> {
  /** `mine` and `delegated` together. */
  readonly open: number
}

/** `@today` is the local day. */
const IN_GROUP: Readonly<Record<TaskGroup, string>> = {
  mine: 'completed_at IS NULL AND owner IS NULL',
  delegated: 'completed_at IS NULL AND owner IS NOT NULL',
  overdue: `completed_at IS NULL AND ${DUE_DAY_SQL} < @today`,
  done: 'completed_at IS NOT NULL',
}

/** The tasks of one thread are written in the same millisecond, and keep their order. */
const BY_DUE = 'task.due_at IS NULL, task.due_at, task.created_at, task.rowid'
const BY_AGE = 'task.created_at, task.rowid'

/**
 * What others owe on an open thread by the day `@today`, unless they have been asked. A thread has room for one nudge, and
 * after that was sent or discarded its task is left alone until the next day.
 */
const WAITING_FOR_THE_CHASER = `
  completed_at IS NULL AND owner IS NOT NULL AND ${DUE_DAY_SQL} <= @today AND task.status <> 'nudge_queued'
  AND EXISTS (
    SELECT 1 FROM thread WHERE thread.id = task.thread_id AND thread.status <> 'completed' AND ${IN_CONNECTED_MAILBOX}
  )
  AND NOT EXISTS (
    SELECT 1 FROM draft WHERE draft.thread_id = task.thread_id AND draft.kind = 'nudge' AND ${LIVE_DRAFT}
  )
  AND NOT ${NUDGE_ENDED_TODAY}`

/** Whom the Chaser has never passed over comes first, or else those that it has left alone would keep the others waiting. */
const BY_CHASE = `
  (SELECT max(created_at) FROM action WHERE target_kind = 'task' AND target_id = task.id AND type = 'nudge.skip') NULLS FIRST,
  task.due_at, task.rowid`

/** What the user owes, and what others owe the user. */
export class TaskRepo {
  readonly #db: Db
  readonly #scans: ScanRepo

  constructor(db: Db) {
    this.#db = db
    this.#scans = new ScanRepo(db)
  }

  create(task: NewTask): string {
    const title = task.title.trim()
    if (title === '') throw new Error('A task needs a title.')
    const owner = textOrNull(task.owner)
    const insert = this.#db.prepare(`
      INSERT INTO task (id, title, source_message_id, thread_id, owner, due_at, status, action_id, details, created_at)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)
    `)
    const id = randomUUID()
    insert.run(
      id,
      title,
      task.sourceMessageId ?? null,
      task.threadId ?? null,
      owner,
      task.dueAt ?? null,
      task.status ?? statusOfOpen(owner),
      task.actionId ?? null,
      textOrNull(task.details),
      new Date().toISOString(),
    )
    return id
  }

  /** The journal entry can only be written after the task that it names. */
  setActionId(taskId: string, actionId: string): void {
    this.#db.prepare('UPDATE task SET action_id = ? WHERE id = ?').run(actionId, taskId)
  }

  byId(taskId: string): TaskRow | null {
    return this.#db.prepare<[string], TaskRow>('SELECT * FROM task WHERE id = ?').get(taskId) ?? null
  }

  detail(taskId: string): TaskDetail | null {
    const [task] = readItems(this.#db, { where: 'id = @taskId', order: BY_AGE, values: { taskId } })
    if (!task) return null
    const notes = this.#db.prepare<[string], TaskNote>(`
      SELECT id, task_id AS taskId, body, created_at AS createdAt FROM task_note
       WHERE task_id = ?
       ORDER BY created_at, rowid
    `)
    return { ...task, notes: notes.all(taskId) }
  }

  /**
   * Changes with every edit and every note, and means nothing else. A proposal that was made for an earlier revision
   * would undo what the user has written since.
   */
  revision(taskId: string): string | null {
    const task = this.byId(taskId)
    if (!task) return null
    const { id, title, source_message_id, thread_id, owner, due_at, status, completed_at, details } = task
    const hash = createHash('sha256')
    hash.update(JSON.stringify([id, title, source_message_id, thread_id, owner, due_at, status, completed_at, details]))
    const notes = this.#db.prepare('SELECT rowid, id, body, created_at FROM task_note WHERE task_id = ? ORDER BY rowid')
    for (const note of notes.raw().all(taskId)) hash.update(JSON.stringify(note))
    return hash.digest('hex').slice(0, 32)
  }

  /** Ask in the transaction of the change that depends on it. */
  revisionIsCurrent(taskId: string, expected: string): boolean {
    return this.revision(taskId) === expected
  }

  setDetails(taskId: string, details: string | null): { previousDetails: string | null } | null {
    const task = this.byId(taskId)
    if (!task) return null
    this.#db.prepare('UPDATE task SET details = ? WHERE id = ?').run(textOrNull(details), taskId)
    return { previousDetails: task.details }
  }

  /** Returns null when there is nothing to note, or no task. */
  addNote(taskId: string, text: string): TaskNote | null {
    const body = text.trim()
    if (body === '' || !this.byId(taskId)) return null
    const note = { id: randomUUID(), taskId, body, createdAt: new Date().toISOString() }
    this.#db
      .prepare('INSERT INTO task_note (id, task_id, body, created_at) VALUES (@id, @taskId, @body, @createdAt)')
      .run(note)
    return note
  }

  removeNote(noteId: string): void {
    this.#db.prepare('DELETE FROM task_note WHERE id = ?').run(noteId)
  }

  /** Undoes the writing of a task. One that is finished is completed instead. */
  remove(taskId: string): void {
    withdrawNudge(this.#db, taskId)
    this.#db.prepare('DELETE FROM task WHERE id = ?').run(taskId)
  }

  /** Returns null when there was nothing to complete. */
  complete(taskId: string): { previousStatus: TaskStatus } | null {
    withdrawNudge(this.#db, taskId)
    const task = this.byId(taskId)
    if (!task || task.completed_at !== null) return null
    this.restoreCompleted(taskId, new Date().toISOString())
    return { previousStatus: task.status }
  }

  /** Undoes a completion. */
  reopen(taskId: string, status: TaskStatus): void {
    this.#db.prepare('UPDATE task SET status = ?, completed_at = NULL WHERE id = ?').run(status, taskId)
    countAnswers(this.#db, this.byId(taskId)?.thread_id ?? null)
  }

  /** There is more to do after all. Returns null when the task was not completed. */
  reopenForWork(taskId: string): { previousCompletedAt: string; status: TaskStatus } | null {
    const task = this.byId(taskId)
    if (!task || task.completed_at === null) return null
    const status = statusOfOpen(task.owner)
    this.reopen(taskId, status)
    return { previousCompletedAt: task.completed_at, status }
  }

  restoreCompleted(taskId: string, completedAt: string): void {
    withdrawNudge(this.#db, taskId)
    this.#db.prepare(`UPDATE task SET status = 'done', completed_at = ? WHERE id = ?`).run(completedAt, taskId)
  }

  setStatus(taskId: string, status: TaskStatus): void {
    this.#db.prepare('UPDATE task SET status = ? WHERE id = ?').run(status, taskId)
  }

  /** Nobody gives the task back to the user. */
  setOwner(taskId: string, owner: string | null): { previousOwner: string | null } | null {
    withdrawNudge(this.#db, taskId)
    const task = this.byId(taskId)
    if (!task) return null
    const newOwner = textOrNull(owner)
    const hasOwnersStatus = task.status === 'open' || task.status === 'nudge_queued'
    const status = hasOwnersStatus ? statusOfOpen(newOwner) : task.status
    this.#db.prepare('UPDATE task SET owner = ?, status = ? WHERE id = ?').run(newOwner, status, taskId)
    return { previousOwner: task.owner }
  }

  /** Whoever was asked for it by the former date can be asked again. */
  setDue(taskId: string, dueAt: string | null): { previousDueAt: string | null } | null {
    withdrawNudge(this.#db, taskId)
    const task = this.byId(taskId)
    if (!task) return null
    const status = task.status === 'nudge_queued' ? statusOfOpen(task.owner) : task.status
    this.#db.prepare('UPDATE task SET due_at = ?, status = ? WHERE id = ?').run(textOrNull(dueAt), status, taskId)
    return { previousDueAt: task.due_at }
  }

  /** A negative limit lists all. */
  list(group: TaskGroup = 'mine', now = new Date(), limit = 200): TaskItem[] {
    const order = group === 'done' ? 'task.completed_at DESC, task.rowid DESC' : BY_DUE
    return readItems(this.#db, { where: IN_GROUP[group], order, values: { today: localDay(now) }, limit })
  }

  counts(now = new Date()): TaskCounts {
    const counts = this.#db.prepare<unknown[], TaskCounts>(`
      SELECT count(*) FILTER (WHERE ${IN_GROUP.mine}) AS mine,
             count(*) FILTER (WHERE ${IN_GROUP.delegated}) AS delegated,
             count(*) FILTER (WHERE ${IN_GROUP.overdue}) AS overdue,
             count(*) FILTER (WHERE ${IN_GROUP.done}) AS done,
             count(*) FILTER (WHERE completed_at IS NULL) AS open
        FROM task
    `)
    return counts.get({ today: localDay(now) }) as TaskCounts // an aggregate always has its one row
  }

  week(now = new Date(), weekStart?: string): TaskWeek {
    return taskWeek(readItems(this.#db, { where: 'completed_at IS NULL', order: BY_AGE }), now, weekStart)
  }

  /** The oldest first, completed ones among them. */
  forThread(threadId: string): TaskItem[] {
    return readItems(this.#db, { where: 'thread_id = @threadId', order: BY_AGE, values: { threadId } })
  }

  /** What the Tasker has made on the thread, whatever has become of it since. What stands comes last. */
  madeOn(threadId: string): MadeTask[] {
    const made = this.#db.prepare<[string], Omit<MadeTask, 'isStanding'> & { readonly isStanding: number }>(`
      SELECT payload ->> 'title' AS title, payload ->> 'owner' AS owner, payload ->> 'dueAt' AS dueAt,
             undone_at IS NULL AS isStanding
        FROM action
       WHERE type = 'task.create' AND json_valid(payload) AND json_extract(payload, '$.threadId') = ?
       ORDER BY isStanding, created_at, rowid
    `)
    return made.all(threadId).map((task) => ({ ...task, isStanding: task.isStanding === 1 }))
  }

  /** The Chaser's queue. A negative limit lists all. */
  chaseable(now = new Date(), limit = 25): TaskItem[] {
    return readItems(this.#db, { where: WAITING_FOR_THE_CHASER, order: BY_CHASE, values: asOf(now), limit })
  }

  /** What is worth a call though the user hasn't asked: not what the Chaser has passed over today, without new mail since. */
  chaseableUnasked(now = new Date(), limit = 25): TaskItem[] {
    const where = `${WAITING_FOR_THE_CHASER} AND NOT ${DECLINED_TODAY}`
    return readItems(this.#db, { where, order: BY_CHASE, values: asOf(now), limit })
  }

  chaseableCount(now = new Date()): number {
    const count = this.#db.prepare<unknown[], number>(`SELECT count(*) FROM task WHERE ${WAITING_FOR_THE_CHASER}`)
    return count.pluck().get(asOf(now)) ?? 0
  }

  /** A nudge waits for the user. Returns null when the task is completed, or waits for one already. */
  markNudgeQueued(taskId: string): { previousStatus: TaskStatus } | null {
    const task = this.byId(taskId)
    if (!task || task.completed_at !== null || task.status === 'nudge_queued') return null
    this.setStatus(taskId, 'nudge_queued')
    return { previousStatus: task.status }
  }

  /** The Tasker's queue: the threads that ask for something and that it has not read. */
  pendingThreads(limit = 25): { id: string; subject: string | null }[] {
    return threadsWithWork(this.#db, unscanned('tasker', 'thread'), limit)
  }

  pendingCount(): number {
    return countThreadsWithWork(this.#db, unscanned('tasker', 'thread'))
  }

  /** The Tasker has read the thread, whether or not it found a task. */
  markScanned(threadId: string, at = new Date()): void {
    this.#scans.mark('tasker', threadId, at)
  }

  clearScanned(threadId: string): void {
    this.#scans.clear('tasker', threadId)
  }
}

function asOf(now: Date): { readonly today: string; readonly midnight: string } {
  const today = localDay(now)
  return { today, midnight: startOfDay(today).toISOString() }
}

function statusOfOpen(owner: string | null): TaskStatus {
  return owner === null ? 'open' : 'assigned'
}

function textOrNull(text: string | null | undefined): string | null {
  return text?.trim() || null
}
