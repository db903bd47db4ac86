import type { Db } from '@tolvane/core/db/store.ts'
import { MailMirror } from '@tolvane/core/repos/mail/mail-mirror.ts'
import { emptyMailbox, receive } from '@tolvane/testkit/mail/received-mail.ts'
import { beforeEach, expect, test } from 'vitest'
import { composeSource, sourceAt } from './compose-source.ts'

let db: Db

beforeEach(() => {
  db = emptyMailbox()
  db.exec(`
    INSERT INTO mail_location (id, account_id, remote_id, kind, display_name, system_role)
    VALUES ('l1', 'account-1', 'INBOX', 'label', 'Inbox', 'inbox'), ('l2', 'account-1', 'DRAFT', 'label', 'Drafts', 'Drafts');
  `)
  mail('question', '09:00:00Z')
  mail('follow-up', '10:00:00Z')
  mail('unsent', '11:00:00Z', ['DRAFT', 'INBOX'])
  receive(db, { threadId: 'other', id: 'elsewhere' })
  receive(db, { threadId: 'drafts', id: 'lonely', locationIds: ['DRAFT'] })
})

const mail = (id: string, time: string, locationIds = ['INBOX']) =>
  receive(db, { threadId: 't', id, receivedAt: `2026-03-02T${time}`, locationIds })

const remove = (...ids: string[]) => new MailMirror(db).markDeleted(ids)

test.each([
  ['nothing is named', 't', null, 'follow-up'],
  ['an older message is named', 't', 'question', 'question'],
  ['an unsent draft is named', 't', 'unsent', 'follow-up'],
  ['a message of another thread is named', 't', 'elsewhere', undefined],
  ['an unknown message is named', 't', 'nowhere', undefined],
  ['the thread holds only drafts', 'drafts', null, undefined],
  ['the thread holds only drafts and one is named', 'drafts', 'lonely', undefined],
  ['there is no thread', null, 'question', undefined],
])('when %s', (_, threadId, named, source) => {
  expect(composeSource(db, threadId, named)?.id).toBe(source)
})

test('a named mail that was deleted has no substitute, but a draft that was saved anew has', () => {
  remove('question', 'unsent')
  expect(composeSource(db, 't', 'question')).toBeNull()
  expect(composeSource(db, 't', 'unsent')?.id).toBe('follow-up')
})

test('a named draft stands for the mail that was there with it, not for one that has come since', () => {
  mail('unseen', '12:00:00Z')
  expect(composeSource(db, 't', 'unsent')?.id).toBe('follow-up')
})

test('of two messages of one moment the later stored is the newest', () => {
  mail('twin', '10:00:00Z')
  expect(composeSource(db, 't')?.id).toBe('twin')
})

test.each([
  ['08:59:59.999Z', null],
  ['09:00:00.000Z', 'question'],
  ['09:00:00.500Z', 'question'],
  ['12:00:00.000Z', 'follow-up'],
])('a draft that an agent wrote at %s answers %s', (time, source) => {
  expect(sourceAt(db, 't', `2026-03-02T${time}`)).toBe(source)
})
