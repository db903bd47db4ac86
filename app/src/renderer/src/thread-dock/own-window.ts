import type { CreateComposeDraftRequest } from '#shared/views/compose.ts'
import { flushOpenDrafts } from '../compose/draft/open-draft.ts'

/**
 * Whether the draft is open in a window of its own, which has then come forward. Only that window can change it, so nobody
 * opens it in a second place. Where nobody knows, it opens here, and its composer says what it can't save.
 */
export function cameForward(draftId: string): Promise<boolean> {
  return window.tolvane.focusComposeWindow(draftId).catch(() => false)
}

/**
 * Goes on with the user's own unfinished answer of that kind, or begins one. Gives the draft to show, or null when there is
 * none: its own window has come forward, or the user has left the thread meanwhile, which `isWanted` says.
 */
export async function draftAnswer(
  request: Omit<CreateComposeDraftRequest, 'reuse'>,
  isWanted: () => boolean,
): Promise<string | null> {
  await flushOpenDrafts() // one that holds no word yet may give way to the new one
  const { id } = await window.tolvane.createComposeDraft({ ...request, reuse: true })
  if (!isWanted() || (await cameForward(id))) return null
  return isWanted() ? id : null
}
