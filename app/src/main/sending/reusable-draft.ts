import type { Db } from '@tolvane/core/db/store.ts'
import type { ComposeMode } from '@tolvane/core/mail-source.ts'
import { normaliseAddresses } from '@tolvane/core/repos/compose/compose-addresses.ts'
import type { ComposeDraft } from '@tolvane/core/repos/compose/compose-draft.ts'
import type { CreateComposeDraftRequest } from '#shared/views/compose.ts'
import { composeSource } from './compose-source.ts'
import { composeDraftInput, type DraftAccount } from './new-draft.ts'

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

/**
 * Whether what was begun may go on as the answer to the message that is asked for. Without a word or a file in it, it is no
 * more than its recipients, and those are of the message that it was begun for.
 */
export function isAnswerTo(
  draft: ComposeDraft,
  { threadId, sourceMessageId }: CreateComposeDraftRequest,
  db: Db,
): boolean {
  if (draft.bodyText.trim() !== '' || draft.attachments.length > 0) return true
  return draft.sourceMessageId === (composeSource(db, threadId, sourceMessageId)?.id ?? sourceMessageId)
}

/** Whether a draft without words has the recipients and the subject that it was begun with, so that nobody will miss it. */
export function isAsBegun(draft: ComposeDraft, db: Db, account: DraftAccount): boolean {
  if (!draft.revised) return true
  const { mode, threadId, sourceMessageId } = draft
  const source = composeSource(db, threadId, sourceMessageId)
  if (!source) return false // nobody can tell any more
  const begun = composeDraftInput(db, { mode, threadId: source.thread_id, sourceMessageId: source.id }, account)
  const head = ({ to = [], cc = [], bcc = [], subject }: Pick<typeof begun, 'to' | 'cc' | 'bcc' | 'subject'>) =>
    JSON.stringify([...[to, cc, bcc].map(normaliseAddresses), subject])
  return head(draft) === head(begun)
}
