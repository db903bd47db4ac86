import { randomBytes } from 'node:crypto'
import { writeFileSync } from 'node:fs'
import path from 'node:path'
import { openStore } from '@tolvane/core/db/store.ts'
import type { MessageInput } from '@tolvane/core/mail-source.ts'
import { MailMirror } from '@tolvane/core/repos/mail/mail-mirror.ts'
import { AccountRepo } from '@tolvane/core/repos/mailbox/accounts.ts'
import { madeUpMail } from '@tolvane/testkit/mail/made-up-mail.ts'
import { judge } from './much-mail.ts'

const BATCH = 100

/** Makes the data folder of somebody whose mailbox is connected and has so much mail, each as the sync stores it. */
export function fillProfile(profile: string, messages: number, synced: typeof asSynced = asSynced): void {
  const key = randomBytes(32).toString('hex')
  writeFileSync(path.join(profile, 'store.key.dev-insecure'), key) // a start seals it where there is a keyring
  const db = openStore({ file: path.join(profile, 'tolvanemail.db'), key })
  const accounts = new AccountRepo(db)
  const { id: accountId } = accounts.connect({ email: 'robin.falk@tolvane.example', homeAccountId: 'robin.tolvane' })
  accounts.upsertFolders(accountId, [
    { id: 'inbox', displayName: 'Inbox', wellKnown: 'inbox', watched: true },
    { id: 'sent', displayName: 'Sent', wellKnown: 'sentitems', watched: true },
  ])
  const mirror = new MailMirror(db)
  const mail = synced(madeUpMail(messages, { accountId, newest: new Date() }))
  for (let stored = 0; stored < messages; stored += BATCH) {
    mirror.upsertMessages(Array.from({ length: BATCH }, () => mail.next().value as MessageInput)) // as many as were ordered
  }
  judge(db)
  db.close()
}

function* asSynced(mail: Iterable<MessageInput>): Generator<MessageInput> {
  for (const message of mail) yield { ...message, providerMessageId: message.id, providerThreadId: message.threadId }
}
