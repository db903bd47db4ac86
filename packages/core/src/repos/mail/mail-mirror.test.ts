import { emptyMailbox, receive } from '@tolvane/testkit/mail/received-mail.ts'
import { beforeEach, expect, test } from 'vitest'
import type { Db } from '../../db/store.ts'
import type { MessageInput } from '../../mail-source.ts'
import { richMessageBody } from '../../text/rich-message.ts'
import { ScanRepo } from '../agents/scans.ts'
import { TriageRepo } from '../agents/triage.ts'
import { AccountRepo } from '../mailbox/accounts.ts'
import { MailboxRepo } from '../mailbox/mailbox.ts'
import { MailRepo } from './mail.ts'
import { type Listing, MailMirror } from './mail-mirror.ts'
import { MailRechecks } from './mail-rechecks.ts'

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

test('a thread is named after its newest mail, whichever is stored last', () => {
  const named = (subject: string | undefined, day: number) => {
    mirror.upsertMessages([sighted(`r${day}`, 'c1', { subject, receivedAt: `2026-03-0${day}T08:30:00.000Z` })])
    return db.prepare('SELECT subject FROM thread').pluck().get()
  }
  expect(named(undefined, 3)).toBeNull()
  expect(named('Lunch on Thursday?', 1)).toBe('Lunch on Thursday?')
  expect(named('Contract for hall 2', 5)).toBe('Contract for hall 2')
  expect(named('Lunch on Thursday?', 2)).toBe('Contract for hall 2')
  expect(named('Contract for hall 2 ends on Friday', 5)).toBe('Contract for hall 2 ends on Friday')
  expect(named(undefined, 6)).toBe('Contract for hall 2 ends on Friday')
  expect(named('', 7)).toBe('Contract for hall 2 ends on Friday') // as Outlook gives none
})

test('a message that left the mailbox is gone, and comes back without calling the agents', () => {
  mirror.upsertMessages([sighted('r1', 'c1')])
  const threadId = mail.unclassifiedThreads(-1, '')[0]?.id ?? ''
  new TriageRepo(db).classify({ threadId, urgencyScore: 1, category: 'fyi', confidence: 1 })

  expect(mirror.markDeleted(['r1', 'never-seen'], 'account-1')).toBe(1)
  expect(mirror.markDeleted(['r1'], 'account-1')).toBe(0)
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

test.each([
  ['it had left', () => mirror.markDeleted(['r1'], 'account-1')],
  ['its id was of the changing kind', () => db.exec("UPDATE provider_message_identity SET id_format = 'rest'")],
])('a message that got a new id is still the same when %s, and its former one is free', (_, loseId) => {
  mirror.upsertMessages([sighted('r1', 'c1')])
  loseId()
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
  expect(mirror.markDeleted(['r1'], 'account-1')).toBe(0)
  mirror.upsertMessages([sighted('r1', 'c9', { bodyText: 'A copy' })])
  expect(threads()).toEqual([['The offer', 'The answer', 'A copy']])
})

test('copies of a mail come and go each by itself, and a second one is no news', () => {
  const copy = (id: string) => sighted(id, 'c1', { internetMessageId: '<scan@printer.example>', bodyText: id })
  mirror.upsertMessages([copy('r1'), copy('r2')])
  mirror.upsertMessages([copy('r3')])
  expect(threads()).toEqual([['r1', 'r2', 'r3']])

  const threadId = mail.unclassifiedThreads(-1, '')[0]?.id ?? ''
  new TriageRepo(db).classify({ threadId, urgencyScore: 1, category: 'fyi', confidence: 1 })
  mirror.markDeleted(['r2'], 'account-1')
  expect(threads()).toEqual([['r1', 'r3']])
  mirror.upsertMessages([copy('r4'), copy('r5')]) // one of them takes the place of the one that left
  expect(threads()).toEqual([['r1', 'r4', 'r3', 'r5']])
  expect(mail.unclassifiedCount('')).toBe(0)
})

test('a batch may name a message twice, and its messages may share a new conversation', () => {
  const news = mirror.upsertMessages([
    sighted('r1', 'c1', { bodyText: 'First', isRead: false }),
    sighted('r2', 'c1', { bodyText: 'Second' }),
    sighted('r1', 'c1', { bodyText: 'First, again', isRead: true }),
  ])
  expect(news).toBe(2)
  expect(threads()).toEqual([['First, again', 'Second']])
  expect(db.prepare('SELECT is_read FROM message ORDER BY rowid').pluck().all()).toEqual([1, 0])
})

test('a message whose conversation id changed stays in its thread, and leaves no empty one', () => {
  mirror.upsertMessages([sighted('r1', 'c1'), sighted('r2', 'c2', { bodyText: 'Of another thread' })])
  mirror.upsertMessages([sighted('r1', 'c-new', { bodyText: 'Moved to a new one' })])
  mirror.upsertMessages([sighted('r1', 'c2', { bodyText: 'Moved to a known one' })])
  expect(threads()).toEqual([['Moved to a known one'], ['Of another thread']])
})

test('an answer that got another subject leaves its conversation, which keeps its thread', () => {
  mirror.upsertMessages([sighted('r1', 'c1'), sighted('r2', 'c1', { bodyText: 'A draft' })])
  mirror.upsertMessages([sighted('r2', 'c-new', { bodyText: 'The answer' })])
  mirror.upsertMessages([sighted('r3', 'c1', { bodyText: 'And on Monday?' })])
  expect(threads()).toEqual([['The offer', 'The answer', 'And on Monday?']])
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

test('mail whose text was kept back at first is judged anew with it, but not once others have written long after', () => {
  const triage = new TriageRepo(db)
  const judge = () => triage.classify({ threadId: 't', urgencyScore: 1, category: 'fyi', confidence: 1 })
  const mail = (id: string, day: string, bodyText?: string) =>
    receive(db, { id, threadId: 't', receivedAt: `2026-03-${day}T09:00:00Z`, bodyText })
  mail('m1', '02')
  judge()
  mail('m1', '02') // a read mark
  expect(triage.current('t')).not.toBeNull()
  mail('m1', '02', 'There is gas in hall 2.')
  expect(triage.current('t')).toBeNull()

  mail('m2', '04')
  mail('m3', '09', 'All is well.')
  judge()
  mail('m1', '02', 'There is gas in hall 2.')
  mail('m2', '04', 'Is it still there?')
  expect(triage.current('t')).not.toBeNull()
})

test('an older mail of a conversation, which a search brings late, calls nobody back', () => {
  const triage = new TriageRepo(db)
  const isClosed = () => triage.current('t') !== null
  const close = () => triage.classify({ threadId: 't', urgencyScore: 1, category: 'fyi', confidence: 1 })
  receive(db, { threadId: 't', receivedAt: '2026-03-10T09:00:00Z' })
  close()
  receive(db, { threadId: 't', receivedAt: '2026-03-09T08:59:59Z' })
  expect(isClosed()).toBe(true)
  receive(db, { threadId: 't', receivedAt: '2026-03-09T09:00:00Z' }) // services tell of new mail out of order
  expect(isClosed()).toBe(false)

  close()
  receive(db, { threadId: 't', receivedAt: '2026-03-20T09:00:00Z', isFromMe: true })
  receive(db, { threadId: 't', receivedAt: '2026-03-15T09:00:00Z' }) // nobody else has written since
  expect(isClosed()).toBe(false)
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

test('of an endless subject or name the beginning is kept', () => {
  const endless = `${'x'.repeat(999)}🚲${'y'.repeat(20_000)}`
  mirror.upsertMessages([sighted('r1', 'c1', { subject: endless, from: { name: endless } })])
  const lines = db.prepare(
    'SELECT subject FROM message UNION ALL SELECT subject FROM thread UNION ALL SELECT from_name FROM message',
  )
  expect(lines.pluck().all()).toEqual(Array(3).fill('x'.repeat(999)))
})

test('an endless address is none', () => {
  const from = { name: 'Ana', address: `ana@bank.example${'.x'.repeat(1000)}` }
  mirror.upsertMessages([sighted('r1', 'c1', { from })])
  expect(db.prepare('SELECT from_name, from_address FROM message').raw().get()).toEqual(['Ana', null])
})

test.each([
  ['accents', `e${'\u0301'.repeat(90)}!`, `e${'\u0301'.repeat(10)}!`],
  ['vowels that are half an accent', `ข${'\u0e33'.repeat(90)}!`, `ข${'\u0e33'.repeat(10)}!`],
  ['skin tones', `👋${'🏽'.repeat(90)}!`, `👋${'🏽'.repeat(10)}!`],
])('a letter keeps ten %s', (_name, written, kept) => {
  const spans = [{ kind: 'text' as const, text: written }]
  const bodyRich = { version: 1 as const, blocks: [{ kind: 'paragraph' as const, spans }] }
  const from = { name: written }
  mirror.upsertMessages([
    sighted('r1', 'c1', { subject: written, from, preview: written, bodyText: written, bodyRich }),
  ])
  const stored = db.prepare('SELECT subject, from_name, preview, body_text, body_rich_json FROM message').raw().get()
  expect(stored).toEqual([kept, kept, kept, kept, expect.stringContaining(`"${kept}"`)])
})

test('the words of all languages stay as they are', () => {
  const words = 'Tiếng Việt, हिन्दी में क्ष्म्य, น้ำที่นี่, مُحَمَّدٌ, בְּרֵאשִׁ֖ית, བསྒྲུབས, க்ஷௌ, 👩🏽‍❤️‍💋‍👨🏿 1️⃣'
  const subject = words.normalize('NFD')
  mirror.upsertMessages([sighted('r1', 'c1', { subject })])
  expect(db.prepare('SELECT subject FROM message').pluck().get()).toBe(subject)
})

test('nobody reads what nobody else sees, nor in another order', () => {
  const written =
    'Due \u202e21\u202c May 🏴\u{e0067}\u{e0062}\u{e0065}\u{e006e}\u{e0067}\u{e007f}\u{e006f}\u{e0062}\u{e0065}\u{e0079}'
  const read = 'Due 21\u202c May 🏴\u{e0067}\u{e0062}\u{e0065}\u{e006e}\u{e0067}\u{e007f}'
  const bodyRich = richMessageBody(`<p>${written}</p>`)
  mirror.upsertMessages([sighted('r1', 'c1', { subject: written, bodyText: written, bodyRich })])
  const kept = db.prepare('SELECT message.subject, thread.subject, body_text, body_rich_json FROM message JOIN thread')
  const rich = JSON.stringify(richMessageBody(`<p>${read}</p>`))
  expect(kept.raw().get()).toEqual([read, read, read, rich])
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

test('a listing lacks only what lies in its own place and time', () => {
  const at = (hour: number) => ({ receivedAt: `2026-03-02T0${hour}:00:00.000Z` })
  mirror.upsertMessages([
    sighted('old', 'c1', at(1)),
    sighted('listed', 'c1', at(2)),
    sighted('as-old-as-listed', 'c1', at(2)),
    sighted('elsewhere', 'c1', { ...at(3), folderId: 'archive' }),
    sighted('newer', 'c1', at(4)),
    sighted('removed', 'c1', at(4)),
  ])
  mirror.markDeleted(['removed'], 'account-1')
  const lacking = (listing: Omit<Listing, 'accountId'>) =>
    [...mirror.unlisted({ accountId: 'account-1', ...listing })].flat().sort()

  expect(lacking({ placeId: 'inbox', listedIds: ['listed'] })).toEqual(['as-old-as-listed', 'newer', 'old'])
  const oldest = mirror.oldestOf('account-1', ['listed', 'newer', 'unheard-of']) ?? ''
  expect(lacking({ placeId: 'inbox', listedIds: ['listed'], oldest })).toEqual(['as-old-as-listed', 'newer'])
  expect(lacking({ listedIds: ['listed'], oldest })).toEqual(['as-old-as-listed', 'elsewhere', 'newer'])
  expect(lacking({ listedIds: ['listed'], newest: oldest })).toEqual(['as-old-as-listed', 'old'])
})

test('a message that can not be read is asked for less and less often, until it was', () => {
  const rechecks = new MailRechecks(db)
  const at = (minutes: number) => new Date(Date.UTC(2026, 2, 2, 9, minutes))
  rechecks.add('account-1', ['r1', 'r2'])
  expect(rechecks.due('account-1', 50, at(0))).toEqual(['r1', 'r2'])
  rechecks.settle('account-1', ['r2'])
  rechecks.postpone('account-1', 'r1', at(0))
  rechecks.add('account-1', ['r1'])
  expect([at(1), at(2)].map((now) => rechecks.due('account-1', 50, now))).toEqual([[], ['r1']])
  for (let attempt = 0; attempt < 20; attempt++) rechecks.postpone('account-1', 'r1', at(0))
  expect([at(24 * 60 - 1), at(24 * 60)].map((now) => rechecks.due('account-1', 50, now))).toEqual([[], ['r1']])
})
