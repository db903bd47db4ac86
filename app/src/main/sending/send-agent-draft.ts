import type { MailSource, OutgoingMessage } from '@tolvane/core/mail-source.ts'
import { ComposeRepo } from '@tolvane/core/repos/compose/compose.ts'
import { parseComposeAddresses } from '@tolvane/core/repos/compose/compose-addresses.ts'
import type { DraftRow } from '@tolvane/core/repos/compose/draft-item.ts'
import { discardUntouchedCopy, sendProgress } from '@tolvane/core/repos/compose/draft-twins.ts'
import { DraftRepo } from '@tolvane/core/repos/compose/drafts.ts'
import { MailRepo } from '@tolvane/core/repos/mail/mail.ts'
import { AccountRepo } from '@tolvane/core/repos/mailbox/accounts.ts'
import { MailboxRepo } from '@tolvane/core/repos/mailbox/mailbox.ts'
import { ACTION_SEND_DRAFT } from '../actions/action-types.ts'
import type { ActionDeps } from '../actions/record-action.ts'
import { quotedThread } from '../actions/thread-actions.ts'
import { canSendFrom, refuseCrossMailboxSend } from '../mailbox/account-rules.ts'
import { composeSource } from './compose-source.ts'
import { composeSubject } from './new-draft.ts'
import { ownAddress } from './prepare-message.ts'
import { BEING_SENT, withDraftSendClaim } from './send-claims.ts'
import { legacySendFailureMessage } from './send-outcome.ts'

/**
 * Sends an approved draft at once, as the agent wrote it, without the composer. Gives the id of the journal entry, which
 * can't be undone.
 */
export function sendAgentDraft(deps: ActionDeps, draftId: string, source: MailSource | null): Promise<string> {
  return withDraftSendClaim(draftId, async () => {
    const draft = mustBeApproved(deps, draftId)
    if (!source?.send || !(await canSendFrom(source))) {
      throw new Error(
        'The connected mailbox cannot send from TolvaneMail yet. Open the thread in your mail app and paste the reply.',
      )
    }
    const message = outgoingMessage(deps, draft)
    await source.send(message).catch((cause: unknown) => {
      throw new Error(legacySendFailureMessage(cause), { cause })
    })
    return recordSent(deps, draft, message)
  })
}

function mustBeApproved({ db }: ActionDeps, draftId: string): DraftRow {
  const drafts = new DraftRepo(db)
  const draft = drafts.byId(draftId)
  if (!draft) throw new Error('That draft no longer exists.')
  const progress = sendProgress(db, draftId)
  if (progress) throw new Error(ON_ITS_WAY[progress])
  if (draft.state !== 'approved') throw new Error('Approve the draft before sending it, so it is read once first.')
  if (new ComposeRepo(db).byId(draftId)?.revised) {
    throw new Error('You have rewritten this draft in the composer. Send it from there.')
  }
  refuseCrossMailboxSend(
    new MailRepo(db).accountIdForThread(draft.thread_id),
    new AccountRepo(db).primary()?.id ?? null,
  )
  if (drafts.liveOnThread(draft.thread_id).some(({ id, stale }) => id === draftId && stale)) {
    throw new Error(
      'A newer message has arrived on this thread since this reply was written. Re-draft it or edit it before sending.',
    )
  }
  return draft
}

/** The composer has a copy of the draft, which may have been sent from there. */
const ON_ITS_WAY = {
  sent: 'That draft has already been sent.',
  sending: BEING_SENT,
  unknown: 'That draft may already have been sent. Open it in the composer and check Sent first.',
} as const

function outgoingMessage({ db }: ActionDeps, draft: DraftRow): OutgoingMessage {
  const { thread_id: threadId, kind, to_json, subject, body_text } = draft
  const conversation = new MailboxRepo(db).conversation(threadId)
  const newest = composeSource(db, threadId)
  const answered = conversation?.messages.find(({ messageId }) => messageId === newest?.id)
  return {
    mode: kind,
    to: parseComposeAddresses(to_json),
    subject: subject ?? composeSubject(kind, new MailRepo(db).threadSubject(threadId) ?? '(no subject)'),
    bodyText: body_text,
    ...(conversation && {
      from: ownAddress(db, conversation.accountId),
      threadId: conversation.remoteThreadId,
    }),
    ...(answered && { replyToMessageId: answered.remoteId }),
    ...(answered?.internetMessageId && { inReplyTo: answered.internetMessageId }),
  }
}

/**
 * One step: what was sent must not stay in the composer, ready to be sent again. What the user has written there meanwhile
 * stays theirs.
 */
function recordSent({ db, journal, agent }: ActionDeps, draft: DraftRow, { to, subject }: OutgoingMessage): string {
  const { id, kind, thread_id: threadId } = draft
  return db.transaction(() => {
    new DraftRepo(db).setState(id, 'sent')
    const actionId = journal.record({
      agent,
      type: ACTION_SEND_DRAFT,
      targetKind: 'draft',
      targetId: id,
      summary: `Sent the ${kind} on ${quotedThread({ db }, threadId)}`,
      payload: { threadId, to, subject },
      reversible: false,
      hasSideEffect: true,
    })
    discardUntouchedCopy(db, id, new Date().toISOString())
    return actionId
  })()
}
