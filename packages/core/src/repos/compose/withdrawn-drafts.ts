import type { Db } from '../../db/store.ts'
import { Journal } from '../../journal.ts'
import { type DraftKind, LIVE_DRAFT, overtakenBy } from './draft-item.ts'
import { ASK_ANEW, IS_FOR_TASK } from './nudges.ts'

// What an agent has written waits for the user, and may be overtaken meanwhile: a nudge by mail from others or by what the user
// does to its task, a reply by the user's own answer or once nobody wants one any more. Then it is withdrawn, unless the user
// has made it theirs.

/** The user has neither changed nor sent it. One that could not leave stays, or they would take it for sent. */
const IS_UNTOUCHED = `
  draft.state = 'pending' AND NOT EXISTS (
    SELECT 1 FROM compose_draft AS copy
     WHERE copy.id = draft.id AND (copy.revised = 1 OR copy.state <> 'editing' OR copy.last_error IS NOT NULL)
  )`

/** The user has asked the agent for it. */
const ASKED_DRAFT = `
  EXISTS (SELECT 1 FROM action WHERE action.id = draft.action_id AND action.payload ->> 'isAsked')`

/** The texts under "address" in a stored list of recipients, damaged or not. */
const addressesIn = (json: string) => `
  SELECT lower(atom) FROM json_tree(iif(json_valid(${json}), ${json}, '[]')) WHERE key = 'address' AND atom <> ''`

/**
 * The user has written to whom the draft is for, as on their phone. What they have only begun, among the mailbox's own drafts, is
 * no answer, and neither is a nudge that they sent from here. And who asked for the draft wants it beside what they had written
 * by then.
 */
const ANSWERED_DRAFT = overtakenBy(`
  message.is_from_me = 1
  AND EXISTS (${addressesIn('message.to_json')} INTERSECT ${addressesIn('draft.to_json')})
  AND EXISTS (SELECT 1 FROM message_cache_state WHERE message_id = message.id AND body_cached = 1) -- no draft's is
  AND NOT EXISTS (
    SELECT 1 FROM compose_draft AS nudge JOIN provider_message_identity ON remote_id = nudge.provider_message_id
     WHERE nudge.thread_id = draft.thread_id AND nudge.mode = 'nudge' AND message_id = message.id
  )
  AND (message.received_at > draft.updated_at OR NOT ${ASKED_DRAFT})`)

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
