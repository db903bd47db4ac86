import type { ComposeRepo } from '@tolvane/core/repos/compose/compose.ts'
import type { ComposeDraft } from '@tolvane/core/repos/compose/compose-draft.ts'
import type { DraftRepo } from '@tolvane/core/repos/compose/drafts.ts'
import { isUntouchedNewDraft } from '#shared/compose/untouched-draft.ts'

export interface DiscardRepos {
  readonly compose: Pick<ComposeRepo, 'byId' | 'mustById' | 'discard'>
  readonly drafts: Pick<DraftRepo, 'clearScanned'>
}

/**
 * The Drafter may then write the thread another reply. Not when the discarded one may have been delivered, or was thrown
 * away before: then nothing is missing.
 */
export function discardComposeDraft({ compose, drafts }: DiscardRepos, id: string): ComposeDraft {
  const { state, origin, threadId } = compose.mustById(id)
  const discarded = compose.discard(id)
  const wasWaiting = state === 'editing' || state === 'queued'
  if (wasWaiting && origin === 'drafter' && threadId) drafts.clearScanned(threadId)
  return discarded
}

/** For a window that has closed. Returns whether the draft was one that nobody will miss. */
export function discardUntouchedNewDraft(repos: DiscardRepos, id: string): boolean {
  const draft = repos.compose.byId(id)
  if (!draft || !isUntouchedNewDraft(draft)) return false
  discardComposeDraft(repos, id)
  return true
}
