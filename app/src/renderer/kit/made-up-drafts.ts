/*
 * Plays the background process for a composer, with the drafts in a map. Updates go through
 * `changed`, which stores a new object with the next revision and throws if the caller expected
 * another one. Sending is acted out by timers that take a draft from queued to sending to sent,
 * unless it is cancelled on the way. Sent and discarded drafts stay in the map and are only left
 * out of the list.
 */
import { composeDraft } from '@tolvane/testkit/page/compose-draft.ts'
import type { Answers } from '@tolvane/testkit/page/fake-bridge.ts'
import type { ComposeDraftView, CreateComposeDraftRequest } from '#shared/views/compose.ts'

const UNDO_MS = 5000
const SENDING_MS = 1500
const DRAFTING_MS = 4000

/** The drafts of the kit page. They live as long as the page, and what is sent goes nowhere. */
const drafts = new Map<string, ComposeDraftView>()

/** What the background process does with drafts, as far as a composer can tell. */
export const draftAnswers = {
  // Times from `toISOString` have one fixed form in UTC, so comparing them as text puts the newest
  // first.
  composeDrafts: () => [...drafts.values()].filter(isLive).toSorted((a, b) => (a.updatedAt < b.updatedAt ? 1 : -1)),
  composeDraft: (id) => drafts.get(id) ?? null,
  createComposeDraft(request) {
    // With `reuse`, only a person's draft that is still being edited is handed back. One from the
    // drafter, or one already queued, is passed over and a new draft is made.
    const isOwn = (draft: ComposeDraftView) =>
      draft.threadId === request.threadId &&
      draft.mode === request.mode &&
      draft.origin === 'human' &&
      draft.state === 'editing'
    return (request.reuse && [...drafts.values()].find(isOwn)) || madeUpDraft(request)
  },
  saveComposeDraft: ({ id, expectedRevision, ...change }) =>
    changed(id, { ...change, lastError: null }, expectedRevision),
  pickComposeAttachments: (id, revision) => withFiles(id, revision, [new File(['plan'], 'plan.pdf')]),
  addDroppedComposeAttachments: withFiles,
  removeComposeAttachment(id, attachmentId, revision) {
    // For an unknown id this is undefined, but it is never stored, since `changed` throws first.
    const attachments = drafts.get(id)?.attachments.filter((attachment) => attachment.id !== attachmentId)
    return changed(id, { attachments }, revision)
  },
  recheckComposeSend: (id) => changed(id, {}),
  queueComposeSend(id, revision) {
    const sendNotBefore = new Date(Date.now() + UNDO_MS).toISOString()
    // The time tells this send from others: cancelling sets it to null and queueing again sets a
    // later one, so old timers find no match. They do nothing either if `changed` below throws for
    // a wrong revision. Otherwise the draft is sending after 5 seconds and sent after 6.5.
    const isQueued = () => drafts.get(id)?.sendNotBefore === sendNotBefore
    setTimeout(() => isQueued() && changed(id, { state: 'sending' }), UNDO_MS)
    setTimeout(() => isQueued() && changed(id, { state: 'sent', sentAt: now() }), UNDO_MS + SENDING_MS)
    return changed(id, { state: 'queued', sendNotBefore }, revision)
  },
  cancelComposeSend: (id) => changed(id, { state: 'editing', sendNotBefore: null }),
  discardComposeDraft: (id) => changed(id, { state: 'discarded' }),
  composePreview: () => ({
    signature: 'Ana Keller\nKestrel Refrigeration',
    quoteHeader: 'On Mon, 2 Mar 2026 at 09:30, Tomás Riedl wrote:',
    quoteExcerpt: 'They could start on the 23rd.',
    providerQuotes: false,
  }),
  popOutCompose() {
    throw new Error('This page has one window only.')
  },
  focusComposeWindow: () => false,
  async draftReply(threadId) {
    await new Promise((resolve) => setTimeout(resolve, DRAFTING_MS))
    // The draft goes into the map and the result holds only counts, so a caller has to ask for the
    // drafts again to see it.
    madeUpDraft({ mode: 'reply', threadId }, { origin: 'drafter', bodyText: 'The 23rd works for us. I will be there.' })
    return {
      scanned: 1,
      drafted: 1,
      skipped: 0,
      failed: 0,
      costCents: 0.4,
      durationMs: DRAFTING_MS,
      limitReached: false,
    }
  },
  agentActivity: () => [],
} satisfies Answers

export function madeUpDraft(
  { mode, threadId }: CreateComposeDraftRequest,
  more: Partial<ComposeDraftView> = {},
): ComposeDraftView {
  // Ids do not repeat because no draft is ever deleted from the map. `more` is spread last and can
  // replace what stands before it. A forward or a new mail starts without a recipient.
  const draft = composeDraft({
    id: `draft-${drafts.size + 1}`,
    threadId: threadId ?? null,
    mode,
    to: mode === 'forward' || mode === 'new' ? [] : [{ name: 'Tomás Riedl', address: 'tomas@kestrel.example' }],
    subject: `${mode === 'forward' ? 'Fwd' : 'Re'}: Racks for hall 2`,
    includeOriginalAttachments: mode === 'forward',
    updatedAt: now(),
    ...more,
  })
  drafts.set(draft.id, draft)
  return draft
}

/**
 * A save that expects revision 3 of a draft at 3 leaves it at 4, and a second save that still
 * expects 3 throws. Without `expected` there is no check, which the timers, cancelling and
 * discarding rely on.
 */
function changed(id: string, change: Partial<ComposeDraftView>, expected?: number): ComposeDraftView {
  const draft = drafts.get(id)
  if (!draft) throw new Error('That draft no longer exists.')
  if (expected !== undefined && expected !== draft.revision) throw new Error('This draft changed in another window.')
  const next = { ...draft, ...change, revision: draft.revision + 1, updatedAt: now() }
  drafts.set(id, next)
  return next
}

function withFiles(id: string, revision: number, files: Iterable<File>): ComposeDraftView {
  // Only name and size are taken from a file. Its content is not read.
  const added = [...files].map(({ name: filename, size: sizeBytes }) => ({
    id: crypto.randomUUID(),
    source: 'local' as const,
    filename,
    mimeType: null,
    sizeBytes,
    ready: true,
  }))
  return changed(id, { attachments: [...(drafts.get(id)?.attachments ?? []), ...added] }, revision)
}

function isLive({ state }: ComposeDraftView): boolean {
  return state !== 'sent' && state !== 'discarded'
}

function now(): string {
  return new Date().toISOString()
}
