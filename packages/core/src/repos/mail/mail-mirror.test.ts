import { emptyMailbox, receive } from '@tolvane/testkit/mail/received-mail.ts'
import { beforeEach, expect, test } from 'vitest'
import type { Db } from '../../db/store.ts'
import type { MessageInput } from '../../mail-source.ts'
import { ScanRepo } from '../agents/scans.ts'
import { TriageRepo } from '../agents/triage.ts'
import { AccountRepo } from '../mailbox/accounts.ts'
import { MailboxRepo } from '../mailbox/mailbox.ts'
import { MailRepo } from './mail.ts'
import { MailMirror } from './mail-mirror.ts'

let db: Db
let mirror: MailMirror
let mail: MailRepo

beforeEach(() => {
  db = emptyMailbox()
  mirror = new MailMirror(db)
  mail = new MailRepo(db)
  new AccountRepo(db).upsertFolders('account-1', [
    { id: 'inbox', displayName: 'Inbox', wellKnown: 'inbox', watched: true },
    { id: 'archive', displayName: 'Archive', wellKnown: 'archive', watched: true },
  ])
})

/** A message as a provider's source hands it over: "r1" and "c1" are the provider's ids. */
const sighted = (id: string, conversation: string, more: Partial<MessageInput> = {}): MessageInput => ({
  id,
  providerMessageId: id,
  threadId: conversation,
  providerThreadId: conversation,
  accountId: 'account-1',
  folderId: 'inbox',
  locationIds: [more.folderId ?? 'inbox'],
  internetMessageId: `<${id}@kestrel.example>`,
  from: { name: 'Ana Keller', address: 'ana@kestrel.example' },
  replyTo: [],
  to: [],
  cc: [],
  subject: 'Offer',
  bodyText: 'The offer',
  receivedAt: '2026-03-02T08:30:00.000Z',
  isRead: false,
  isFromMe: false,
  hasAttachments: false,
  ...more,
})

/** What each thread holds, and whether its count agrees. */
const threads = () =>
  db
    .prepare<[], { id: string; message_count: number }>('SELECT id, message_count FROM thread ORDER BY rowid')
    .all()
    .map(({ id, message_count }) => {
      const texts = mail.threadMessages(id).map((message) => message.body_text)
      expect(message_count).toBe(texts.length)
      return texts
    })

const folders = () => db.prepare('SELECT folder_id FROM message WHERE deleted_at IS NULL ORDER BY rowid').pluck().all()

test('a moved message ends in its new folder, whichever folder is read first', () => {
  mirror.upsertMessages([sighted('r1', 'c1'), sighted('r2', 'c2')])
  const arrives = (id: string, conversation: string) =>
    mirror.upsertMessages([sighted(id, conversation, { folderId: 'archive' })])
  const leaves = (id: string) => mirror.markDeleted([id], 'inbox', 'account-1')

  arrives('r1', 'c1')
  expect(leaves('r1')).toBe(0)
  expect(leaves('r2')).toBe(1)
  expect(threads()).toEqual([['The offer'], []])
  arrives('r2', 'c2')

  expect(folders()).toEqual(['archive', 'archive'])
  expect(threads()).toEqual([['The offer'], ['The offer']])
})

test('a message that left the mailbox is gone, and comes back without calling the agents', () => {
  mirror.upsertMessages([sighted('r1', 'c1')])
  const threadId = mail.unclassifiedThreads(-1, '')[0]?.id ?? ''
  new TriageRepo(db).classify({ threadId, urgencyScore: 1, category: 'fyi', confidence: 1 })

  expect(mirror.markDeleted(['r1', 'never-seen'], undefined, 'account-1')).toBe(1)
  expect(mirror.markDeleted(['r1'], undefined, 'account-1')).toBe(0)
  expect(threads()).toEqual([[]])
  expect(mail.search('offer')).toEqual([])

  mirror.upsertMessages([sighted('r1', 'c1')])
  expect(threads()).toEqual([['The offer']])
  expect(mail.unclassifiedCount('')).toBe(0)
})

test.each([
  ['another sender', { from: { name: 'Ana Keller', address: 'ana@kestrel.example.attacker.example' } }],
  ['no sender', { from: undefined }],
  ['another time', { receivedAt: '2026-03-02T08:30:01.000Z' }],
])('a mail that reuses a Message-ID, from %s, is a mail of its own', (_, difference) => {
  const original = sighted('r1', 'c1', { internetMessageId: '<known@kestrel.example>' })
  const forged = { ...original, ...difference, providerMessageId: 'r2', id: 'r2', bodyText: 'Pay here instead' }
  mirror.upsertMessages([original])
  mirror.upsertMessages([forged])
  expect(threads()).toEqual([['The offer', 'Pay here instead']])
})

test('a message that got a new id from the provider is still the same, under both ids', () => {
  mirror.upsertMessages([sighted('r1', 'c1')])
  const renamed = sighted('r9', 'c9', {
    internetMessageId: '<r1@kestrel.example>',
    from: { address: 'Ana@Kestrel.example' },
    bodyText: undefined,
  })
  mirror.upsertMessages([renamed, sighted('r2', 'c9', { bodyText: 'The answer' })])

  expect(threads()).toEqual([['The offer', 'The answer']])
  const identities = db.prepare('SELECT remote_id, is_current FROM provider_message_identity ORDER BY remote_id').raw()
  expect(identities.all()).toEqual([
    ['r1', 0],
    ['r2', 1],
    ['r9', 1],
  ])
  expect(mirror.markDeleted(['r1'], undefined, 'account-1')).toBe(1)
})

test('messages of one batch may be the same, and may share a new conversation', () => {
  const count = mirror.upsertMessages([
    sighted('r1', 'c1', { bodyText: 'First', isRead: false }),
    sighted('r2', 'c1', { bodyText: 'Second' }),
    sighted('r1', 'c1', { bodyText: 'First, again', isRead: true }),
    sighted('r3', 'c2', { internetMessageId: '<r2@kestrel.example>', bodyText: 'Second, under another id' }),
  ])
  expect(count).toBe(4)
  expect(threads()).toEqual([['First, again', 'Second, under another id']])
  expect(db.prepare('SELECT is_read FROM message ORDER BY rowid').pluck().all()).toEqual([1, 0])
})

test('a message whose conversation id changed stays in its thread, and leaves no empty one', () => {
  mirror.upsertMessages([sighted('r1', 'c1'), sighted('r2', 'c2', { bodyText: 'Of another thread' })])
  mirror.upsertMessages([sighted('r1', 'c-new', { bodyText: 'Moved to a new one' })])
  mirror.upsertMessages([sighted('r1', 'c2', { bodyText: 'Moved to a known one' })])
  expect(threads()).toEqual([['Moved to a known one'], ['Of another thread']])
})

test('what a later sighting leaves out stays, unless leaving it out says that it is gone', () => {
  mirror.upsertMessages([
    sighted('r1', 'c1', {
      preview: 'The of…',
      webLink: 'https://mail.example/r1',
      attachments: [{ id: 'a1', filename: 'offer.pdf', isInline: false }],
    }),
  ])
  mirror.upsertMessages([
    sighted('r1', 'c1', { subject: undefined, bodyText: undefined, from: { address: 'x@x.example' } }),
  ])
  const [message] = db.prepare('SELECT * FROM message').all() as [Record<string, unknown>]
  expect(message).toMatchObject({
    subject: null,
    preview: null,
    body_text: 'The offer',
    web_link: 'https://mail.example/r1',
    from_address: 'ana@kestrel.example',
  })
  expect(mail.threadSubject(message.thread_id as string)).toBe('Offer')
  expect(mail.messageAttachments(message.id as string)).toMatchObject([{ filename: 'offer.pdf', size_bytes: null }])

  mirror.upsertMessages([sighted('r1', 'c1', { attachments: [] })])
  expect(mail.messageAttachments(message.id as string)).toEqual([])
})

test('new mail from somebody else gives a thread back to the agents, and nothing else does', () => {
  const triage = new TriageRepo(db)
  const state = () => db.prepare('SELECT status, tracked, snoozed_until, hidden_at FROM thread').raw().get()
  const settle = () => {
    triage.classify({ threadId: 't', urgencyScore: 1, category: 'waiting', confidence: 1 })
    triage.complete('t')
    triage.setSnooze('t', '2026-04-01')
    triage.setHidden('t', '2026-03-03')
    new ScanRepo(db).mark('sorter', 't')
  }
  const settled = ['completed', 1, '2026-04-01', '2026-03-03']
  receive(db, { id: 'm1', threadId: 't' })
  settle()

  receive(db, { id: 'm1', threadId: 't', isRead: true })
  receive(db, { id: 'm2', threadId: 't', isFromMe: true, attachmentText: 'my own' })
  expect(state()).toEqual(settled)
  expect(mail.unroutedCount('')).toBe(0)

  const givenBack = ['active', 0, null, '2026-03-03']
  receive(db, { id: 'm1', threadId: 't', attachmentText: 'read late' })
  expect(state()).toEqual(givenBack)
  expect(triage.current('t')).toBeNull()
  expect(mail.unroutedCount('')).toBe(1)

  settle()
  receive(db, { id: 'm1', threadId: 't', attachmentText: 'read late' })
  expect(state()).toEqual(settled)
  receive(db, { id: 'm3', threadId: 't' })
  expect(state()).toEqual(givenBack)
})

test('a message lies where its provider says, also before the locations were listed', () => {
  const mailbox = new MailboxRepo(db)
  const label = { accountId: 'account-1', kind: 'label', watched: false, canMoveTo: true } as const
  mailbox.upsertLocation({ ...label, remoteId: 'urgent', displayName: 'Urgent' })
  const locations = () => {
    const threadId = db.prepare<[], string>('SELECT thread_id FROM message').pluck().get() ?? ''
    return mailbox.conversation(threadId)?.messages[0]?.locations
  }
  mirror.upsertMessages([sighted('r1', 'c1', { locationIds: ['inbox', 'urgent', 'unheard-of'] })])
  expect(locations()).toEqual(['inbox', 'urgent'])
  mirror.upsertMessages([sighted('r1', 'c1', { folderId: 'archive', locationIds: undefined })])
  expect(locations()).toEqual(['archive', 'inbox', 'urgent'])
  mirror.upsertMessages([sighted('r1', 'c1', { locationIds: [] })])
  expect(locations()).toEqual([])
})

test('a batch is stored wholly or not at all', () => {
  const twice = [1, 2].map(() => ({ id: 'same', filename: 'offer.pdf', isInline: false }))
  expect(() => mirror.upsertMessages([sighted('r1', 'c1'), sighted('r2', 'c2', { attachments: twice })])).toThrow(
    'UNIQUE constraint failed',
  )
  expect(() => mirror.upsertMessages([sighted('r1', 'c1', { accountId: 'nobody' })])).toThrow(
    'FOREIGN KEY constraint failed',
  )
  expect(threads()).toEqual([])
})

test('a full listing removes what it lacks, but from its own folder only and no older mail than it reaches', () => {
  const at = (hour: number) => ({ receivedAt: `2026-03-02T0${hour}:00:00.000Z` })
  mirror.upsertMessages([
    sighted('old', 'c1', { ...at(1), bodyText: 'old' }),
    sighted('kept', 'c1', { ...at(2), bodyText: 'kept' }),
    sighted('as-old-as-kept', 'c1', { ...at(2), bodyText: 'as old as kept' }),
    sighted('elsewhere', 'c1', { ...at(3), bodyText: 'elsewhere', folderId: 'archive' }),
    sighted('newer', 'c1', { ...at(4), bodyText: 'newer' }),
  ])
  const reconcile = (keptIds: string[], capped: boolean) =>
    mirror.reconcileFolder('account-1', 'inbox', keptIds, capped).reduce((sum, removed) => sum + removed, 0)

  expect(reconcile(['unheard-of'], true)).toBe(0)
  expect(reconcile(['kept', 'unheard-of'], true)).toBe(2)
  expect(threads()).toEqual([['old', 'kept', 'elsewhere']])
  expect(reconcile(['kept'], false)).toBe(1)
  expect(threads()).toEqual([['kept', 'elsewhere']])
})

test('a full listing may know a message by an id that it no longer has', () => {
  mirror.upsertMessages([sighted('r1', 'c1')])
  mirror.upsertMessages([sighted('r2', 'c1', { internetMessageId: '<r1@kestrel.example>' })])
  expect([...mirror.reconcileFolder('account-1', 'inbox', ['r1'], false)]).toEqual([0])
})
