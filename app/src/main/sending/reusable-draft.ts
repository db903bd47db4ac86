import type { ComposeMode } from '@tolvane/core/mail-source.ts'
import type { ComposeDraft } from '@tolvane/core/repos/compose/compose-draft.ts'
import type { CreateComposeDraftRequest } from '#shared/views/compose.ts'

export type ReusableDraftFields = Pick<ComposeDraft, 'threadId' | 'mode' | 'origin' | 'state' | 'updatedAt'>

const REUSABLE_MODES: ReadonlySet<ComposeMode> = new Set(['reply', 'reply_all', 'forward'])

/** The user's own unfinished draft that a click on Reply or Forward goes on with, or null for a new one. */
export function reusableComposeDraft<Draft extends ReusableDraftFields>(
  { mode, threadId, reuse }: Pick<CreateComposeDraftRequest, 'mode' | 'threadId' | 'reuse'>,
  liveForThread: (threadId: string) => readonly Draft[],
): Draft | null {
  if (!reuse || !threadId || !REUSABLE_MODES.has(mode)) return null
  return pickReusableDraft(liveForThread(threadId), { threadId, mode })
}

/** The one that changed last. What an agent wrote is for the user to review, not to type into unseen. */
export function pickReusableDraft<Draft extends ReusableDraftFields>(
  drafts: readonly Draft[],
  { threadId, mode }: { readonly threadId: string; readonly mode: ComposeMode },
): Draft | null {
  const own = drafts.filter(
    (draft) =>
      draft.origin === 'human' && draft.state === 'editing' && draft.threadId === threadId && draft.mode === mode,
  )
  return own.sort((a, b) => Date.parse(b.updatedAt) - Date.parse(a.updatedAt))[0] ?? null
}
