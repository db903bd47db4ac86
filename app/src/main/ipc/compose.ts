import type { ComposeDraft } from '@tolvane/core/repos/compose/compose-draft.ts'
import { ownAddresses } from '@tolvane/core/repos/mailbox/own-addresses.ts'
import type { BridgeCall } from '@tolvane/desktop/desktop.ts'
import type { ComposeCalls } from '#shared/bridge.ts'
import type { ComposeDraftView, ComposePreviewView, CreateComposeDraftRequest } from '#shared/views/compose.ts'
import type { Services } from '../boot.ts'
import { whyUnanswerable } from '../mailbox/account-rules.ts'
import { composePreviewView } from '../sending/compose-preview.ts'
import { composeSource } from '../sending/compose-source.ts'
import { discardComposeDraft } from '../sending/discard-draft.ts'
import { saveComposeDraftWithOriginals } from '../sending/forwarded-originals.ts'
import { attachLocalFiles } from '../sending/local-files.ts'
import { composeDraftInput } from '../sending/new-draft.ts'
import { isAnswerTo, isAsBegun, reusableComposeDraft } from '../sending/reusable-draft.ts'
import { BEING_SENT, isDraftSendClaimed } from '../sending/send-claims.ts'
import { DRAFT_NOT_SENT } from '../updates/update-restart.ts'
import { asId, asText, refuse } from './arguments.ts'
import { clampLimit } from './bounds.ts'
import { asDraftChange, asNewDraft, asRevision } from './compose-arguments.ts'
import { signatureHandlers } from './compose-signatures.ts'
import type { Handlers } from './handlers.ts'
import { incomingAttachmentHandlers } from './incoming-attachments.ts'
import { primaryAccount } from './mailbox.ts'

export function composeHandlers(services: Services): Handlers<ComposeCalls> {
  const { compose, composeWindows, desktop, drafts, mail, mailbox, sender, session, updateRestart } = services
  /** The id of a draft that the asking window may change. */
  const leased = ({ window }: BridgeCall, draftId: unknown): string => {
    composeWindows.assertComposeLease(asId(draftId), window)
    return asId(draftId)
  }
  return {
    ...incomingAttachmentHandlers({ desktop, mail, mailbox, mailSource: () => session.source }),
    ...signatureHandlers(services),

    composeDrafts: (limit) => compose.live(clampLimit(limit, 200)).map(toDraftView),
    composeDraft: (id) => {
      const draft = compose.byId(asId(id))
      return draft && toDraftView(draft)
    },
    composePreview: (id) => previewOf(asText(id) ?? refuse('That draft could not be found.'), services),
    createComposeDraft: (request) => {
      updateRestart.refuseWhileBusy()
      return toDraftView(createDraft(asNewDraft(request), services))
    },

    saveComposeDraft: async (call, request) => {
      const change = asDraftChange(request)
      leased(call, change.id)
      return toDraftView(await saveComposeDraftWithOriginals(services, session.source, change))
    },
    pickComposeAttachments: async (call, id, revision) => {
      const draftId = leased(call, id)
      const files = await desktop.dialogs.openFiles(call.window, { multiple: true })
      if (files.length === 0) return toDraftView(compose.mustById(draftId))
      return toDraftView(await attachLocalFiles(compose, draftId, asRevision(revision), files))
    },
    addDroppedComposeAttachments: async (call, id, revision) => {
      const draftId = leased(call, id)
      const { files } = call
      if (files.length === 0 || files.includes('')) refuse('Drop one or more files from the native file system.')
      return toDraftView(await attachLocalFiles(compose, draftId, asRevision(revision), files))
    },
    removeComposeAttachment: (call, id, attachmentId, revision) =>
      toDraftView(compose.removeAttachment(leased(call, id), asId(attachmentId), asRevision(revision))),

    queueComposeSend: (call, id, revision) => {
      updateRestart.refuseWhileBusy(DRAFT_NOT_SENT)
      const draftId = leased(call, id)
      mustBeReadyToSend(draftId, services)
      return toDraftView(sender.queueComposeSend(draftId, asRevision(revision)))
    },
    cancelComposeSend: (call, id) => toDraftView(sender.cancelComposeSend(leased(call, id))),
    abandonComposeSend: (call, id) => compose.markNeverQueued(leased(call, id)),
    recheckComposeSend: async (call, id) => toDraftView(await sender.recheckComposeSend(leased(call, id))),
    discardComposeDraft: (call, id) => toDraftView(discardComposeDraft({ compose, drafts }, leased(call, id))),

    popOutCompose: async (id) => {
      updateRestart.refuseWhileBusy()
      await composeWindows.openComposeWindow(asText(id) || refuse('That draft no longer exists.'))
    },
    focusComposeWindow: (id) => composeWindows.focusComposeWindow(asId(id)),
  }
}

/** Choosing and making wait for nothing, so a second click on Reply finds the draft of the first. */
function createDraft(request: CreateComposeDraftRequest, services: Services): ComposeDraft {
  const { accounts, compose, composeWindows, db } = services
  const { id } = primaryAccount(accounts)
  const obstacle = request.mode === 'new' ? null : whyUnanswerable(db, request.threadId ?? '')
  if (obstacle) refuse(obstacle)
  const account = { id, ownAddresses: ownAddresses(db, id, request.threadId ?? null) }
  const begun = reusableComposeDraft(request, (threadId) => compose.liveForThread(threadId))
  if (begun && isAnswerTo(begun, request, db)) return begun
  const draft = compose.create(composeDraftInput(db, request, account))
  const givesWay = begun && !composeWindows.isOpen(begun.id) && isAsBegun(begun, db, account)
  if (givesWay) discardComposeDraft(services, begun.id)
  return draft
}

function previewOf(draftId: string, { accounts, compose, db, settings }: Services): ComposePreviewView {
  const { accountId, mode, threadId, sourceMessageId } = compose.mustById(draftId)
  return composePreviewView({
    mode,
    source: composeSource(db, threadId, sourceMessageId),
    signature: settings.signature(accountId),
    provider: accounts.byId(accountId)?.provider ?? 'microsoft',
  })
}

function mustBeReadyToSend(draftId: string, { compose, session }: Services): void {
  const { accountId } = compose.mustById(draftId)
  if (isDraftSendClaimed(draftId)) refuse(BEING_SENT)
  const remaining = session.operations.writePreparationRemaining(accountId)
  if (remaining === 0) return
  const count = remaining.toLocaleString('en-US')
  refuse(`Sending is preparing provider identities. ${count} conversations remain; this draft stays editable.`)
}

/** What only the sending needs stays here. */
function toDraftView({
  originActionId: _action,
  sendAttemptId: _attempt,
  providerMessageId: _sent,
  createdAt: _created,
  attachments,
  lastError,
  ...draft
}: ComposeDraft): ComposeDraftView {
  const isOnItsWay = draft.state === 'queued' || draft.state === 'sending'
  return {
    ...draft,
    lastError: isOnItsWay ? null : lastError,
    attachments: attachments.map(({ sha256: _hash, position: _position, ...attachment }) => attachment),
  }
}
