import type { Db } from '@tolvane/core/db/store.ts'
import type { MailAddress, MailSource, OutgoingAttachment, OutgoingMessage } from '@tolvane/core/mail-source.ts'
import { ComposeRepo } from '@tolvane/core/repos/compose/compose.ts'
import type { ComposeDraft } from '@tolvane/core/repos/compose/compose-draft.ts'
import { AccountRepo } from '@tolvane/core/repos/mailbox/accounts.ts'
import { MailboxRepo } from '@tolvane/core/repos/mailbox/mailbox.ts'
import { SettingsRepo } from '@tolvane/core/repos/settings/settings.ts'
import { canSendFrom } from '../mailbox/account-rules.ts'
import { composeSource } from './compose-source.ts'
import { buildOutgoingMessage } from './outgoing-message.ts'

/** Gathers what the draft becomes when it leaves. It changes nothing, so a failure leaves everything as it was. */
export async function prepareMessage(db: Db, draft: ComposeDraft, mailSource: MailSource): Promise<OutgoingMessage> {
  if (!(await canSendFrom(mailSource))) throw new Error('Reconnect this mailbox to grant sending access.')
  const source = composeSource(db, draft.threadId, draft.sourceMessageId)
  if (!source && draft.mode === 'forward') throw new Error('The message this forwards is no longer in the mailbox.')
  return buildOutgoingMessage({
    draft,
    from: ownAddress(db, draft.accountId),
    source,
    conversation: draft.threadId === null ? null : new MailboxRepo(db).conversation(draft.threadId),
    signature: new SettingsRepo(db).signature(draft.accountId),
    attachments: attachmentsOf(db, draft),
  })
}

/** The mailbox's own. Gmail would else take another one that the user has chosen for new mail. */
export function ownAddress(db: Db, accountId: string): MailAddress {
  const account = new AccountRepo(db).byId(accountId)
  return { ...(account?.display_name && { name: account.display_name }), address: account?.email }
}

function attachmentsOf(db: Db, draft: ComposeDraft): OutgoingAttachment[] {
  const compose = new ComposeRepo(db)
  return draft.attachments.map(({ id, filename, mimeType }) => {
    const content = compose.attachmentContent(draft.id, id)
    if (!content) throw new Error(`Attachment “${filename}” is no longer available.`)
    return { filename, ...(mimeType && { mimeType }), content }
  })
}
