import { emptyMailbox } from '@tolvane/testkit/mail/received-mail.ts'
import { expect, test } from 'vitest'
import { threadMessageRevision, threadMessageRevisionIsCurrent } from './thread-revision.ts'

test('a conversation has another revision once its words change, not when it is read', () => {
  const db = emptyMailbox()
  db.exec(`
    INSERT INTO thread (id, account_id) VALUES ('t', 'account-1');
    INSERT INTO message (rowid, id, thread_id, account_id, from_name, subject, body_text, received_at, ingested_at)
    VALUES (7, 'm-1', 't', 'account-1', 'Buyer', 'Rates', 'Please confirm', '2026-03-02T09:15:00.000Z', '');
  `)
  expect(threadMessageRevision(db, 'none')).toBe('0:0:e3b0c44298fc1c149afbf4c8')
  const revision = threadMessageRevision(db, 't')
  expect(revision).toBe('7:1:d247bbb589290820c9505a4e')
  db.exec(`UPDATE message SET is_read = 1`)
  expect(threadMessageRevisionIsCurrent(db, 't', revision)).toBe(true)
  db.exec(`UPDATE message SET attachment_text = 'Price list'`)
  expect(threadMessageRevisionIsCurrent(db, 't', revision)).toBe(false)
})
