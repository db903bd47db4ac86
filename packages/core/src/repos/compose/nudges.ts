import type { Db } from '../../db/store.ts'
import { Journal } from '../../journal.ts'
import { ANSWERED_DRAFT, ASKED_DRAFT, type DraftKind, LIVE_DRAFT } from './draft-item.ts'

// What a nudge (a row of `draft`) and the task that it asks for must know of each other. The nudge's journal entry names the
// task. While one waits for the user, both may be overtaken: by mail, or by what the user does to the task. A reply is
// withdrawn like a nudge when the user has answered elsewhere, or when other mail has settled the matter.

/** In queries that have the tables `task` and `action`, the latter with the entry of a nudge. */
const IS_FOR_TASK = `json_extract(action.payload, '$.taskId') = task.id`

/** For queries on `task`: a nudge for it waits for the user. One without an entry may be for any task of its thread. */
export const NUDGE_WAITS = `
  EXISTS (
    SELECT 1 FROM draft LEFT JOIN action ON action.id = draft.action_id
     WHERE draft.thread_id = task.thread_id AND draft.kind = 'nudge' AND ${LIVE_DRAFT}
       AND coalesce(${IS_FOR_TASK}, true)
  )`

/** For queries on `task`: the user has sent or discarded a nudge for it since `@midnight`. */
export const NUDGE_ENDED_TODAY = `
  EXISTS (
    SELECT 1 FROM draft JOIN action ON action.id = draft.action_id
     WHERE draft.thread_id = task.thread_id AND draft.kind = 'nudge' AND draft.state IN ('sent', 'discarded')
       AND draft.updated_at >= @midnight AND action.undone_at IS NULL AND ${IS_FOR_TASK}
  )`

const IS_UNANSWERED = `
  NOT EXISTS (
    SELECT 1 FROM message
     WHERE message.thread_id = task.thread_id AND message.deleted_at IS NULL AND message.is_from_me = 0
       AND message.ingested_at > coalesce(action.undone_at, action.created_at)
  )`

/**
 * For queries on `task`: since `@midnight` the Chaser has seen no need of a nudge, or the user has undone the one for this
 * owner and date, and nobody has written since.
 */
export const DECLINED_TODAY = `
  (EXISTS (
    SELECT 1 FROM action
     WHERE action.target_kind = 'task' AND action.target_id = task.id AND action.type = 'nudge.skip'
       AND action.created_at >= @midnight AND ${IS_UNANSWERED}
  ) OR EXISTS (
    SELECT 1 FROM action
     WHERE action.undone_at >= @midnight AND action.undone_by = 'user' AND action.type = 'nudge.write' AND ${IS_FOR_TASK}
       AND action.payload ->> 'owner' = task.owner AND action.payload ->> 'dueAt' = task.due_at AND ${IS_UNANSWERED}
  ))`

/** For queries on `task`: somebody has written since the last nudge for it was sent or, where none was, written. */
const IS_ANSWERED = `
  EXISTS (
    SELECT 1 FROM message
     WHERE message.thread_id = task.thread_id AND message.is_from_me = 0 AND message.ingested_at > (
       SELECT max(iif(draft.state = 'sent', draft.updated_at, draft.created_at))
         FROM draft JOIN action ON action.id = draft.action_id
        WHERE draft.thread_id = task.thread_id AND draft.kind = 'nudge' AND ${IS_FOR_TASK}
     )
  )`

/** Nobody has changed it since the agent wrote it, and it isn't on its way out. */
const IS_UNTOUCHED = `
  draft.state = 'pending' AND NOT EXISTS (
    SELECT 1 FROM compose_draft AS copy WHERE copy.id = draft.id AND (copy.revised = 1 OR copy.state <> 'editing')
  )`

const ASK_ANEW = `
  UPDATE task SET status = iif(owner IS NULL, 'open', 'assigned')
   WHERE completed_at IS NULL AND status = 'nudge_queued' AND NOT ${NUDGE_WAITS}`

interface AgentDraft {
  readonly id: string
  readonly actionId: string | null
}

/** Somebody has written on the threads, perhaps to deliver what was asked for. `threadIds` is a JSON list. */
export function returnToChaser(db: Db, threadIds: string): void {
  withdrawOn(db, threadIds, 'nudge')
  db.prepare(`${ASK_ANEW} AND thread_id IN (SELECT value FROM json_each(?))`).run(threadIds)
}

/** The user may have answered on the threads, past the replies that wait there for them. `threadIds` is a JSON list. */
export function withdrawAnswered(db: Db, threadIds: string): void {
  withdrawOn(db, threadIds, 'reply', ANSWERED_DRAFT)
}

/** The thread wants no reply any more, perhaps since a colleague has given it. One that the user has asked for stays. */
export function withdrawUnwanted(db: Db, threadId: string): void {
  withdrawOn(db, JSON.stringify([threadId]), 'reply', `NOT ${ASKED_DRAFT}`)
}

/** For tasks that missed it: their nudge still waited for the user, or they counted as finished. */
export function countAnswers(db: Db, threadId: string | null): void {
  db.prepare(`${ASK_ANEW} AND thread_id = ? AND ${IS_ANSWERED}`).run(threadId)
}

/** What the task's nudge asks for is about to change. */
export function withdrawNudge(db: Db, taskId: string): void {
  const untouched = db.prepare<[string], AgentDraft>(`
    SELECT draft.id, draft.action_id AS actionId
      FROM task
      JOIN draft ON draft.thread_id = task.thread_id
      JOIN action ON action.id = draft.action_id
     WHERE task.id = ? AND ${IS_FOR_TASK} AND ${IS_UNTOUCHED}
  `)
  withdraw(db, untouched.all(taskId))
}

/**
 * Gives a withdrawn draft back to a composer that still shows it at that revision, and returns false for any other. It takes
 * the place of one that the agent has written since. If the user has changed that, both stay in the composer.
 */
export function takeUpWithdrawn(db: Db, id: string, revision: number): boolean {
  const withdrawn = db.prepare<[string, number], Withdrawn>(`
    SELECT action.id AS actionId, draft.thread_id AS threadId, draft.kind
      FROM compose_draft AS copy
      JOIN draft ON draft.id = copy.id
      JOIN action ON action.id = draft.action_id
     WHERE copy.id = ? AND copy.revision = ? AND copy.state = 'discarded' AND action.undone_by = 'system'
  `)
  const found = withdrawn.get(id, revision)
  if (!found) return false
  const { actionId, threadId, kind } = found
  const reopenCopy = db.prepare(`UPDATE compose_draft SET state = 'editing' WHERE id = ?`)
  const other = db.prepare(`SELECT 1 FROM draft WHERE thread_id = ? AND kind = ? AND ${LIVE_DRAFT}`)
  const reopen = db.prepare(`UPDATE draft SET state = 'pending' WHERE id = ?`)
  const markTask = db.prepare(`
    UPDATE task SET status = 'nudge_queued'
      FROM (SELECT payload FROM action WHERE id = ?) AS entry
     WHERE task.id = payload ->> 'taskId' AND completed_at IS NULL
       AND owner = payload ->> 'owner' AND due_at = payload ->> 'dueAt'
  `)
  db.transaction(() => {
    withdrawOn(db, JSON.stringify([threadId]), kind)
    reopenCopy.run(id)
    new Journal(db).markDone(actionId)
    markTask.run(actionId)
    if (!other.get(threadId, kind)) reopen.run(id)
  })()
  return true
}

interface Withdrawn {
  readonly actionId: string
  readonly threadId: string
  readonly kind: DraftKind
}

/** `threadIds` is a JSON list, `isOvertaken` a condition on `draft`. */
function withdrawOn(db: Db, threadIds: string, kind: DraftKind, isOvertaken = 'true'): void {
  const untouched = db.prepare<[string, DraftKind], AgentDraft>(`
    SELECT id, action_id AS actionId FROM draft
     WHERE thread_id IN (SELECT value FROM json_each(?)) AND kind = ? AND ${IS_UNTOUCHED} AND ${isOvertaken}
  `)
  withdraw(db, untouched.all(threadIds, kind))
}

/**
 * The copies in the composer keep their revisions, so that somebody who is writing in one can take it up again. The times stay
 * too: then it still tells of the mail that has overtaken it.
 */
function withdraw(db: Db, drafts: readonly AgentDraft[]): void {
  if (drafts.length === 0) return
  const journal = new Journal(db)
  const [discard, discardCopy] = ['draft', 'compose_draft'].map((table) =>
    db.prepare(`UPDATE ${table} SET state = 'discarded' WHERE id = ?`),
  )
  const askAnew = db.prepare(`${ASK_ANEW} AND id = (SELECT payload ->> 'taskId' FROM action WHERE id = ?)`)
  db.transaction(() => {
    for (const { id, actionId } of drafts) {
      discard.run(id)
      discardCopy.run(id)
      if (actionId === null) continue
      journal.markUndone(actionId, 'system')
      askAnew.run(actionId)
    }
  })()
}
