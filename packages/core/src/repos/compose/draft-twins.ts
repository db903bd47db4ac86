import type { Db } from '../../db/store.ts'
import { LIVE_DRAFT } from './draft-item.ts'

/**
 * An agent's reply or nudge (table `draft`) and the copy of it that the composer edits and sends (`compose_draft`) are
 * twins: two rows with one id. Triage, the Board and the Drafter's queue read the agent's, the user works on the copy.
 * What one of them must know of the other stands here. A draft that the user began has no twin.
 */

/** How far the copy is on its way out, or null while nothing has left. */
export type SendProgress = 'sent' | 'sending' | 'unknown'

export function sendProgress(db: Db, draftId: string): SendProgress | null {
  const progress = db.prepare<[string], SendProgress | null>(`
    SELECT CASE
             WHEN 'sent' IN (draft.state, copy.state) THEN 'sent'
             WHEN copy.state IN ('queued', 'sending') THEN 'sending'
             WHEN copy.state = 'send_unknown' THEN 'unknown'
           END
      FROM draft LEFT JOIN compose_draft AS copy ON copy.id = draft.id
     WHERE draft.id = ?
  `)
  return progress.pluck().get(draftId) ?? null
}

/**
 * The copy was sent or discarded, and the agent's draft follows. A newer draft discards an older one whose copy may
 * still be on its way out, so a send reaches a discarded draft too.
 */
export function mirrorLegacy(db: Db, draftId: string, state: 'sent' | 'discarded', now: string): void {
  const follow = db.prepare(`
    UPDATE draft SET state = @state, updated_at = @now
     WHERE id = @draftId
       AND (${LIVE_DRAFT} OR (state = 'discarded' AND @state = 'sent'))
  `)
  follow.run({ draftId, state, now })
}

/** The agent's draft is gone, or was sent past the composer. A copy that the user has changed is the user's, and stays. */
export function discardUntouchedCopy(db: Db, draftId: string, now: string): void {
  const discard = db.prepare(`
    UPDATE compose_draft SET state = 'discarded', revision = revision + 1, updated_at = ?
     WHERE id = ? AND state = 'editing' AND revised = 0
  `)
  discard.run(now, draftId)
}

/** The agent's draft came back, and the user finds it where drafts are edited. */
export function reopenDiscardedCopy(db: Db, draftId: string, now: string): void {
  const reopen = db.prepare(`
    UPDATE compose_draft SET state = 'editing', revision = revision + 1, updated_at = ?
     WHERE id = ? AND state = 'discarded'
  `)
  reopen.run(now, draftId)
}
