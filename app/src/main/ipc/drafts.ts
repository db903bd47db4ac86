/*
 * Serves the window's calls on agent drafts: lists them, explains them and passes each decision of
 * the user to the action that carries it out. The lists are completed here with whether the thread
 * belongs to the primary account. The reasons behind a draft are not stored with it but read from
 * the log entry that its action_id points to.
 */
import { type DraftItem, toDraftItem } from '@tolvane/core/repos/compose/draft-item.ts'
import type { DraftCalls } from '#shared/bridge.ts'
import type { DraftRationaleView, DraftView } from '#shared/views/drafts.ts'
import { approveDraft, discardDraft, editDraft } from '../actions/draft-actions.ts'
import type { Services } from '../boot.ts'
import { sendAgentDraft } from '../sending/send-agent-draft.ts'
import { DRAFT_NOT_SENT } from '../updates/update-restart.ts'
import { asId, asText } from './arguments.ts'
import { draftListLimit } from './bounds.ts'
import type { Handlers } from './handlers.ts'
import { parsePayload } from './parse-payload.ts'

/** The drafts as the agents wrote them. */
export function draftHandlers(services: Services): Handlers<DraftCalls> {
  const { compose, db, drafts, journal, session, updateRestart } = services
  // Shared by all four actions, so what the user does to a draft is logged under 'system'.
  const user = { db, journal, agent: 'system' } as const
  return {
    draftCounts: () => ({ ...compose.counts(), approved: 0 }), // the composer knows no approval: its Send is one
    drafts: (limit) => toDraftViews(drafts.live(draftListLimit(limit)), services),
    // These come as rows and are turned into items first; the list of all live drafts already
    // consists of items.
    threadDrafts: (threadId) => toDraftViews(drafts.liveOnThread(asId(threadId)).map(toDraftItem), services),
    draftRationale: (draftId) => rationaleOf(asId(draftId), services),
    approveDraft: (id) => approveDraft(user, asId(id)),
    editDraft: (id, bodyText) => editDraft(user, asId(id), asText(bodyText) ?? ''),
    discardDraft: (id) => discardDraft(user, asId(id)),
    sendDraft: (id) => {
      // Asked before the send starts, so a refusal leaves the draft as it was.
      updateRestart.refuseWhileBusy(DRAFT_NOT_SENT)
      return sendAgentDraft(user, asId(id), session.source)
    },
  }
}

function toDraftViews(drafts: readonly DraftItem[], { accounts, mail }: Services): DraftView[] {
  const threadIds = drafts.map(({ threadId }) => threadId)
  // One query for the whole list instead of one for each draft.
  const onLiveMailbox = mail.threadsOfAccount(accounts.primary()?.id ?? '', threadIds)
  return drafts.map((draft) => ({ ...draft, onLiveMailbox: onLiveMailbox.has(draft.threadId) }))
}

/** Why the agent wrote it so. What it drew on and has been deleted since is left out. */
function rationaleOf(draftId: string, { drafts, journal, memory }: Services): DraftRationaleView | null {
  // An unknown draft and a draft without a logged action both end in null.
  const action = journal.get(drafts.byId(draftId)?.action_id ?? '')
  if (!action) return null
  const { model, provider, memoryUsed } = parsePayload(action.payload)
  // The payload is parsed from storage, so its fields are checked like arguments from a window;
  // anything but a list counts as no memories.
  const ids = Array.isArray(memoryUsed) ? memoryUsed : []
  return {
    confidence: action.confidence,
    model: asText(model) ?? null,
    provider: asText(provider) ?? null,
    memories: ids.flatMap((id) => {
      // Looked up now, so the text is the memory's present wording.
      const entry = memory.byId(asId(id))
      return entry ? [{ id: entry.id, text: entry.statement }] : []
    }),
  }
}
