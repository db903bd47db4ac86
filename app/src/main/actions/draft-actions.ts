import type { DraftRow } from '@tolvane/core/repos/compose/draft-item.ts'
import { DraftRepo } from '@tolvane/core/repos/compose/drafts.ts'
import { ACTION_APPROVE_DRAFT, ACTION_DISCARD_DRAFT, ACTION_EDIT_DRAFT } from './action-types.ts'
import { type ActionDeps, recordAction, type UserAction } from './record-action.ts'
import { quotedThread } from './thread-actions.ts'

// What the user does to a draft as an agent wrote it. Its copy in the composer stays as it is, and nothing is sent. Each
// gives the id of the journal entry, or null when there was nothing to do.

export function approveDraft(deps: ActionDeps, draftId: string): string | null {
  return changeDraft(deps, draftId, (drafts, { thread_id: threadId }) => {
    const before = drafts.approve(draftId)
    if (!before) return null
    return {
      type: ACTION_APPROVE_DRAFT,
      summary: `Approved the reply on ${quotedThread(deps, threadId)} — not sent`,
      payload: { ...before, threadId },
      inverse: { draftId, ...before },
    }
  })
}

export function editDraft(deps: ActionDeps, draftId: string, bodyText: string): string | null {
  return changeDraft(deps, draftId, (drafts, { thread_id: threadId }) => {
    const before = drafts.edit(draftId, bodyText)
    if (!before) return null
    return {
      type: ACTION_EDIT_DRAFT,
      summary: `Rewrote the reply on ${quotedThread(deps, threadId)}`,
      payload: { threadId, chars: bodyText.trim().length },
      inverse: { draftId, ...before },
    }
  })
}

/** The Drafter may then write the thread another one. */
export function discardDraft(deps: ActionDeps, draftId: string): string | null {
  return changeDraft(deps, draftId, (drafts, { thread_id: threadId }) => {
    const before = drafts.discard(draftId)
    if (!before) return null
    drafts.clearScanned(threadId)
    return {
      type: ACTION_DISCARD_DRAFT,
      summary: `Discarded the reply on ${quotedThread(deps, threadId)}`,
      payload: { ...before, threadId },
      inverse: { draftId, ...before },
    }
  })
}

function changeDraft(
  deps: ActionDeps,
  draftId: string,
  change: (drafts: DraftRepo, draft: DraftRow) => UserAction | null,
): string | null {
  return deps.db.transaction(() => {
    const drafts = new DraftRepo(deps.db)
    const draft = drafts.byId(draftId)
    const action = draft && change(drafts, draft)
    return action && recordAction(deps, { targetKind: 'draft', targetId: draftId }, action)
  })()
}
