import { type Db, openStore } from '@tolvane/core/db/store.ts'
import type { MessageInput } from '@tolvane/core/mail-source.ts'
import { MailMirror } from '@tolvane/core/repos/mail/mail-mirror.ts'

/** A store in memory with one account and no mail. */
export function emptyMailbox(): Db {
  const db = openStore({ file: ':memory:' })
  db.exec(`INSERT INTO account (id, email, connected_at) VALUES ('account-1', 'me@tolvane.example', '2026-01-01')`)
  return db
}

/** Stores a message as the sync does. What it leaves out is made up; its thread begins with the first one. */
export function receive(db: Db, message: Partial<MessageInput> & Pick<MessageInput, 'threadId'>): void {
  const count = db.prepare<[], number>('SELECT count(*) FROM message').pluck().get() ?? 0
  new MailMirror(db).upsertMessages([
    {
      id: `message-${count + 1}`,
      accountId: 'account-1',
      from: { name: 'Ana Keller', address: 'ana@kestrel.example' },
      replyTo: [],
      to: [],
      cc: [],
      receivedAt: '2026-03-02T08:30:00.000Z',
      isRead: false,
      isFromMe: false,
      hasAttachments: false,
      ...message,
    },
  ])
}
