import type { Db } from '../../db/store.ts'
import { LIVE_DRAFT } from './draft-item.ts'

// What a nudge (a row of `draft`) and the task that it asks for must know of each other. The nudge's journal entry names the
// task.

/** In queries that have the tables `task` and `action`, the latter with the entry of a nudge. */
export const IS_FOR_TASK = `json_extract(action.payload, '$.taskId') = task.id`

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

/** A change of `task`, which takes further conditions: the Chaser may ask again where no nudge waits any more. */
export const ASK_ANEW = `
  UPDATE task SET status = iif(owner IS NULL, 'open', 'assigned')
   WHERE completed_at IS NULL AND status = 'nudge_queued' AND NOT ${NUDGE_WAITS}`

/** For tasks that missed it: their nudge still waited for the user, or they counted as finished. */
export function countAnswers(db: Db, threadId: string | null): void {
  db.prepare(`${ASK_ANEW} AND thread_id = ? AND ${IS_ANSWERED}`).run(threadId)
}
