import type { ActionRow, Journal } from '@tolvane/core/journal.ts'
import { isRecord, parseStored } from '@tolvane/core/stored-json.ts'

/**
 * The drafts that are being sent at once, without the composer and its queue. Kept in memory alone: such a draft stays
 * approved until the provider has answered, so after a crash nothing is left behind that would block it.
 */
const claimedDrafts = new Set<string>()

export const BEING_SENT = 'That draft is already being sent. Wait for the current attempt to finish.'

/** Runs one send of the draft. Two windows may both have seen it as approved, and the second is refused. */
export async function withDraftSendClaim<Result>(draftId: string, send: () => Promise<Result>): Promise<Result> {
  if (isDraftSendClaimed(draftId)) throw new Error(BEING_SENT)
  claimedDrafts.add(draftId)
  try {
    return await send()
  } finally {
    claimedDrafts.delete(draftId)
  }
}

export function isDraftSendClaimed(draftId: string): boolean {
  return claimedDrafts.has(draftId)
}

export function isAnyDraftSendClaimed(): boolean {
  return claimedDrafts.size > 0
}

/** Undoes an action for the user, unless that would change a draft which is on its way out at this moment. */
export async function undoUnlessBeingSent(journal: Pick<Journal, 'get' | 'undo'>, actionId: string): Promise<void> {
  const action = journal.get(actionId)
  if (action && !action.undone_at && isDraftSendClaimed(draftOf(action))) {
    throw new Error("This draft is being sent right now, so it can't be undone.")
  }
  await journal.undo(actionId, 'user')
}

function draftOf({ inverse_payload, target_id }: ActionRow): string {
  const inverse = parseStored(inverse_payload ?? '')
  return isRecord(inverse) && typeof inverse.draftId === 'string' ? inverse.draftId : target_id
}
