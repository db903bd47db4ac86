import type { Db } from '@tolvane/core/db/store.ts'
import type { SyncContext } from '@tolvane/core/mail-source.ts'
import { MailMirror } from '@tolvane/core/repos/mail/mail-mirror.ts'
import type { AccountRow } from '@tolvane/core/repos/mailbox/accounts.ts'
import { MailboxRepo } from '@tolvane/core/repos/mailbox/mailbox.ts'
import { ownAddresses, signInAddresses } from '@tolvane/core/repos/mailbox/own-addresses.ts'

/** What a source has to know of the mailbox whose mail it reads. */
export function syncContext(
  db: Db,
  { id, email }: AccountRow,
  isMirrored?: (providerMessageId: string) => boolean,
): SyncContext {
  const sentFolderId = new MailboxRepo(db).locationByRole(id, 'sentitems')?.remoteId
  const mirror = new MailMirror(db)
  return {
    accountId: id,
    mailbox: email,
    myAddresses: signInAddresses(db),
    usualAddresses: () => ownAddresses(db, id, null), // a first sync learns it on its way
    sentFolderId,
    isMirrored,
    isMirroredAs: (messageId, folderId, isRead) => mirror.showsAs(id, messageId, folderId, isRead),
    hasText: (messageId) => mirror.hasText(id, messageId),
    isKnownConversation: (threadId) => mirror.knowsConversation(id, threadId),
  }
}
