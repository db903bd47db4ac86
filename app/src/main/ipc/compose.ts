import type { ComposeDraft } from '@tolvane/core/repos/compose/compose-draft.ts'
import type { ComposeCalls } from '#shared/bridge.ts'
import type { ComposeDraftView } from '#shared/views/compose.ts'
import type { Services } from '../boot.ts'
import { clampLimit } from './bounds.ts'
import type { Handlers } from './handlers.ts'
import { incomingAttachmentHandlers } from './incoming-attachments.ts'

export function composeHandlers({
  desktop,
  compose,
  mail,
  mailbox,
  session,
}: Services): Handlers<Pick<ComposeCalls, 'composeDrafts' | 'saveIncomingAttachment'>> {
  return {
    ...incomingAttachmentHandlers({ desktop, mail, mailbox, mailSource: () => session.source }),
    composeDrafts: (limit) => compose.live(clampLimit(limit, 200)).map(toDraftView),
  }
}

/** What only the sending needs stays here. */
function toDraftView({
  originActionId: _action,
  sendAttemptId: _attempt,
  providerMessageId: _sent,
  createdAt: _created,
  attachments,
  ...draft
}: ComposeDraft): ComposeDraftView {
  return {
    ...draft,
    attachments: attachments.map(({ sha256: _hash, position: _position, ...attachment }) => attachment),
  }
}
