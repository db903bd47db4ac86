import { emptyMailbox, receive } from '@tolvane/testkit/mail/received-mail.ts'
import { beforeEach, expect, test } from 'vitest'
import type { Db } from '../../db/store.ts'
import type { MessageInput } from '../../mail-source.ts'
import { TriageRepo } from '../agents/triage.ts'
import { ComposeRepo } from '../compose/compose.ts'
import { MailRepo } from '../mail/mail.ts'
import { MailMirror } from '../mail/mail-mirror.ts'
import { AccountRepo } from './accounts.ts'
import { type MailboxQuery, MailboxRepo, type MailSort } from './mailbox.ts'

const ACCOUNT = 'account-1'

let db: Db
let mailbox: MailboxRepo

beforeEach(() => {
  db = emptyMailbox()
  mailbox = new MailboxRepo(db)
  new AccountRepo(db).upsertFolders(ACCOUNT, [
    { id: 'inbox', displayName: 'Inbox', wellKnown: 'Inbox', watched: true },
    { id: 'archive', displayName: 'Archive', wellKnown: 'archive', watched: true },
  ])
})

const shown = (query?: MailboxQuery) => mailbox.browse(ACCOUNT, query).map(({ threadId }) => threadId)
const minute = (count: number) => new Date(Date.UTC(2026, 2, 2, 8, count)).toISOString()

/** Many of these share a time, a sender or a subject, also within their thread. */
function messagesWithTies(): MessageInput[] {
  const senders = [{ name: 'Ana' }, { name: 'ana', address: 'b@x' }, { name: '', address: 'Zoe@x' }, undefined]
  const subjects = ['Offer', 'offer', 'Ärger', undefined]
  return Array.from({ length: 200 }, (_, index) => {
    const dice = (sides: number) => (((index + 1) * 7919 * sides) % 104729) % sides
    return {
      id: `m${index}`,
      threadId: `t${dice(67)}`,
      accountId: ACCOUNT,
      folderId: dice(3) === 0 ? 'archive' : 'inbox',
      from: senders[dice(4)],
      replyTo: [],
      to: [],
      cc: [],
      subject: subjects[dice(5)],
      receivedAt: minute(dice(11)),
      isRead: dice(6) !== 0,
      isFromMe: false,
      hasAttachments: dice(7) === 0,
    }
  })
}

type SortValue = (newest: MessageInput, all: readonly MessageInput[]) => string | boolean

const asciiLower = (text: string) => text.replace(/[A-Z]/g, (letter) => letter.toLowerCase())
const bySender: SortValue = ({ from }) => asciiLower(from?.name || from?.address || '')
const bySubject: SortValue = ({ subject }) => asciiLower(subject ?? '')
const byUnread: SortValue = (_, all) => all.some(({ isRead }) => !isRead)
const byAttachments: SortValue = (_, all) => all.some(({ hasAttachments }) => hasAttachments)

test.each<[MailSort, SortValue, 1 | -1]>([
  ['date_desc', ({ receivedAt }) => receivedAt, -1],
  ['date_asc', ({ receivedAt }) => receivedAt, 1],
  ['sender_asc', bySender, 1],
  ['sender_desc', bySender, -1],
  ['subject_asc', bySubject, 1],
  ['subject_desc', bySubject, -1],
  ['unread_first', byUnread, -1],
  ['read_first', byUnread, 1],
  ['attachments_first', byAttachments, -1],
  ['no_attachments_first', byAttachments, 1],
])('%s gives every conversation once, page after page', (sort, sortValue, direction) => {
  const messages = messagesWithTies()
  new MailMirror(db).upsertMessages(messages)
  for (const locationId of ['@all', 'inbox']) {
    const listed = messages.filter(({ folderId }) => locationId === '@all' || folderId === locationId)
    const conversations = [...Map.groupBy(listed, ({ threadId }) => threadId)].map(([threadId, all]) => {
      const newest = all.reduce((latest, message) => (message.receivedAt >= latest.receivedAt ? message : latest))
      return { threadId, newest, value: sortValue(newest, all) }
    })
    const compare = (a: string | boolean, b: string | boolean) => (a < b ? -1 : a > b ? 1 : 0)
    conversations.sort(
      (a, b) =>
        direction * compare(a.value, b.value) ||
        compare(b.newest.receivedAt, a.newest.receivedAt) ||
        compare(a.threadId, b.threadId),
    )
    const allPages = () =>
      Array.from({ length: 12 }, (_, page) =>
        mailbox.browse(ACCOUNT, { locationId, sort, limit: 7, offset: page * 7 }),
      ).flatMap((rows) => rows.map(({ threadId, latestMessageId }) => [threadId, latestMessageId]))
    const expected = conversations.map(({ threadId, newest }) => [threadId, newest.id])
    expect(allPages()).toEqual(expected)
    expect(mailbox.count(ACCOUNT, { locationId, sort, limit: 7 })).toBe(conversations.length)
    expect(allPages(), 'once the length of the list is known').toEqual(expected)
  }
})

test('a conversation shows what matches, not all that it holds', () => {
  receive(db, { threadId: 't', id: 'm1', subject: 'Offer', receivedAt: minute(1), hasAttachments: true })
  receive(db, { threadId: 't', id: 'm2', subject: 'Re: Offer', receivedAt: minute(2), isRead: true, preview: 'Yes' })
  receive(db, { threadId: 't', id: 'm3', subject: 'Lunch', receivedAt: minute(3), isRead: true })
  new MailRepo(db).setRoute('t', { branch: 'Harbour' })
  const compose = new ComposeRepo(db)
  compose.discard(compose.create({ accountId: ACCOUNT, mode: 'forward', threadId: 't' }).id)
  compose.create({ accountId: ACCOUNT, mode: 'reply', threadId: 't' })

  expect(mailbox.browse(ACCOUNT, { search: 'OFF' })).toEqual([
    {
      threadId: 't',
      latestMessageId: 'm2',
      senderName: 'Ana Keller',
      senderAddress: 'ana@kestrel.example',
      subject: 'Re: Offer',
      preview: 'Yes',
      receivedAt: minute(2),
      messageCount: 2,
      unread: true,
      hasAttachments: true,
      tracked: false,
      status: 'active',
      branch: 'Harbour',
      vendor: null,
      markedUnread: false,
      draftMode: 'reply',
      draftState: 'editing',
    },
  ])
  expect(mailbox.browse(ACCOUNT, { read: 'read' })).toMatchObject([{ latestMessageId: 'm3', unread: false }])
})

test('each filter finds its conversations, in every kind of order', () => {
  const triage = new TriageRepo(db)
  receive(db, { threadId: 'read', isRead: true, folderId: 'inbox', receivedAt: minute(5) })
  receive(db, { threadId: 'unread', folderId: 'inbox', receivedAt: minute(4), subject: 'Zoë’s visit' })
  receive(db, { threadId: 'marked', isRead: true, folderId: 'archive', receivedAt: minute(3), hasAttachments: true })
  receive(db, { threadId: 'nowhere', isRead: true, receivedAt: minute(2) })
  receive(db, { threadId: 'hidden', folderId: 'inbox', receivedAt: minute(1) })
  mailbox.setLocalMarkedUnread('marked', true)
  triage.setHidden('hidden', minute(9))
  triage.classify({ threadId: 'read', urgencyScore: 1, category: 'fyi', confidence: 1 })
  new MailRepo(db).setRoute('read', { branch: 'Harbour', vendor: 'Acme: Tools' })

  const cases: [MailboxQuery, string[]][] = [
    [{}, ['read', 'unread', 'marked', 'nowhere']],
    [{ locationId: '' }, ['read', 'unread', 'marked', 'nowhere']],
    [{ locationId: 'inbox' }, ['read', 'unread']],
    [{ locationId: '@archive' }, ['marked', 'nowhere']],
    [{ locationId: 'unheard-of' }, []],
    [{ read: 'read' }, ['read', 'nowhere']],
    [{ read: 'unread' }, ['unread', 'marked']],
    [{ attachments: 'with' }, ['marked']],
    [{ attachments: 'without', locationId: 'inbox' }, ['read', 'unread']],
    [{ tracked: 'tracked' }, ['read']],
    [{ tracked: 'untracked' }, ['unread', 'marked', 'nowhere']],
    [{ route: 'branch:HARBOUR' }, ['read']],
    [{ route: 'vendor:acme: tools' }, ['read']],
    [{ route: 'branch:' }, []],
    [{ route: 'Harbour' }, ['read', 'unread', 'marked', 'nowhere']],
    [{ search: 'visit zoe' }, ['unread']],
    [{ search: ' "*) ' }, ['read', 'unread', 'marked', 'nowhere']],
  ]
  for (const [query, expected] of cases) {
    expect(shown(query), JSON.stringify(query)).toEqual(expected)
    expect(shown({ ...query, sort: 'subject_asc' }).sort(), JSON.stringify(query)).toEqual(expected.toSorted())
    expect(mailbox.count(ACCOUNT, query), JSON.stringify(query)).toBe(expected.length)
  }
  expect(mailbox.browse('another-account')).toEqual([])
})

test('a window can ask for any page, and gets a possible one', () => {
  for (let index = 0; index < 201; index++) receive(db, { threadId: `t${index}`, receivedAt: minute(-index) })
  expect(shown()).toHaveLength(200)
  expect(shown({ limit: 500 })).toHaveLength(200)
  expect(shown({ limit: 0, offset: -3, sort: 'constructor' as MailSort })).toEqual(['t0'])
})

test('locations come as people look for them, and find their parents the second time', () => {
  const base = { accountId: ACCOUNT, kind: 'folder', watched: false, canMoveTo: true } as const
  const list = [
    { ...base, remoteId: 'r-child', displayName: 'beta', parentRemoteId: 'r-parent' },
    { ...base, remoteId: 'r-parent', displayName: 'Alpha' },
    { ...base, remoteId: 'r-sent', displayName: 'Sent', systemRole: 'SentItems', canMoveTo: false },
    { ...base, remoteId: 'r-inbox', displayName: 'Posteingang', systemRole: 'inbox', watched: true },
  ]
  const ids = list.map((location) => mailbox.upsertLocation(location))
  expect(mailbox.locations(ACCOUNT).map(({ parentId }) => parentId)).toEqual([null, null, null, null])
  expect(list.map((location) => mailbox.upsertLocation(location))).toEqual(ids)

  expect(mailbox.locations(ACCOUNT)).toMatchObject([
    { displayName: 'Posteingang', watched: true },
    { displayName: 'Sent', canMoveTo: false },
    { displayName: 'Alpha' },
    { displayName: 'beta', parentId: ids[1], systemRole: null },
  ])
  expect(mailbox.locationByRole(ACCOUNT, 'sentitems')?.id).toBe(ids[2])
  expect(mailbox.locationRemoteId(ids[2] ?? '')).toBe('r-sent')
  expect(mailbox.locationRemoteId('unheard-of')).toBeNull()
})

test('what the provider told of a message is taken over', () => {
  const labels = ['Urgent', 'Later', 'Never'].map((displayName) => {
    const label = { accountId: ACCOUNT, kind: 'label', watched: false, canMoveTo: true } as const
    return mailbox.upsertLocation({ ...label, remoteId: displayName, displayName })
  })
  receive(db, { threadId: 't', id: 'm1', folderId: 'archive', internetMessageId: '<1@x>' })
  receive(db, { threadId: 't', id: 'm2', isFromMe: true })
  expect(mailbox.labelStates('t')).toEqual(labels.map((locationId) => ({ locationId, state: 'none' })))

  mailbox.setMessageRead('m1', true)
  mailbox.setLocalMarkedUnread('t', true)
  mailbox.setCurrentRemoteMessageId('m1', ACCOUNT, 'old', 'rest')
  mailbox.setCurrentRemoteMessageId('m1', ACCOUNT, 'new', 'rest-immutable')
  mailbox.replaceMessageLocations('m1', ACCOUNT, ['Urgent', 'inbox', 'Later', 'unheard-of'])
  mailbox.replaceMessageLocations('m2', ACCOUNT, ['Later'])

  expect(mailbox.conversation('t')).toEqual({
    threadId: 't',
    remoteThreadId: 't',
    accountId: ACCOUNT,
    localMarkedUnread: true,
    messages: [
      {
        messageId: 'm1',
        remoteId: 'new',
        isRead: true,
        isFromMe: false,
        locations: ['Later', 'Urgent'],
        internetMessageId: '<1@x>',
      },
      { messageId: 'm2', remoteId: 'm2', isRead: false, isFromMe: true, locations: ['Later'], internetMessageId: null },
    ],
  })
  const states = mailbox.labelStates('t').map(({ state }) => state)
  expect(states).toEqual(['some', 'all', 'none'])
  expect(mailbox.conversation('unheard-of')).toBeNull()
  expect(mailbox.labelStates('unheard-of')).toEqual([])
})

test('an answer for a message that is not there, or with the id of another, changes nothing', () => {
  receive(db, { threadId: 't', id: 'm1', folderId: 'inbox' })
  receive(db, { threadId: 't', id: 'm2' })
  mailbox.setCurrentRemoteMessageId('m1', ACCOUNT, 'r1', 'gmail')
  mailbox.setCurrentRemoteMessageId('m2', ACCOUNT, 'r2', 'gmail')
  const before = mailbox.conversation('t')

  expect(() => mailbox.setCurrentRemoteMessageId('m2', ACCOUNT, 'r1', 'gmail')).toThrow('UNIQUE')
  expect(() => mailbox.setCurrentRemoteMessageId('m3', ACCOUNT, 'r3', 'gmail')).toThrow('FOREIGN KEY')
  expect(() => mailbox.replaceMessageLocations('m3', ACCOUNT, [])).toThrow('FOREIGN KEY')
  expect(mailbox.conversation('t')).toEqual(before)
})

test('the mailbox waits to be changed until the provider has told all that this needs', () => {
  const pending = () =>
    (['google', 'microsoft'] as const).map((provider) => [
      mailbox.pendingWritePreparation(ACCOUNT, provider),
      mailbox.pendingWriteThreads(ACCOUNT, provider),
    ])
  receive(db, { threadId: 'old', id: 'm1', receivedAt: minute(1) })
  receive(db, { threadId: 'old', id: 'm2', receivedAt: minute(1) })
  receive(db, { threadId: 'new', id: 'm3', receivedAt: minute(2) })
  db.exec('UPDATE message_cache_state SET memberships_complete = 0')
  expect(pending()).toEqual([
    [2, ['new', 'old']],
    [2, ['new', 'old']],
  ])
  expect(mailbox.pendingWriteThreads(ACCOUNT, 'google', 1.9)).toEqual(['new'])

  for (const id of ['m1', 'm2']) {
    mailbox.replaceMessageLocations(id, ACCOUNT, [])
    mailbox.setCurrentRemoteMessageId(id, ACCOUNT, `${id}-remote`, 'rest-immutable')
  }
  mailbox.setCurrentRemoteMessageId('m3', ACCOUNT, 'm3-remote', 'rest')
  expect(pending()).toEqual([
    [1, ['new']],
    [1, ['new']],
  ])
  new MailMirror(db).markDeleted(['m3'])
  expect(mailbox.pendingWritePreparation(ACCOUNT, 'google')).toBe(0)
})
