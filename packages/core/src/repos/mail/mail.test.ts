import { emptyMailbox, receive } from '@tolvane/testkit/mail/received-mail.ts'
import { threadMs } from '@tolvane/testkit/thread-time.ts'
import { beforeEach, expect, test } from 'vitest'
import type { Db } from '../../db/store.ts'
import { ScanRepo } from '../agents/scans.ts'
import { TriageRepo } from '../agents/triage.ts'
import { DraftRepo } from '../compose/drafts.ts'
import { MailRepo, reviewHorizon } from './mail.ts'
import { MailMirror } from './mail-mirror.ts'

let db: Db
let mail: MailRepo

beforeEach(() => {
  db = emptyMailbox()
  mail = new MailRepo(db)
})

const daysAgo = (days: number) => reviewHorizon(days)
const minute = (count: number) => new Date(Date.UTC(2026, 2, 2, 8, count)).toISOString()

test('the agents take up recent threads that somebody else wrote on, the newest first', () => {
  const triage = new TriageRepo(db)
  receive(db, { threadId: 'older', receivedAt: daysAgo(29.9) })
  receive(db, { threadId: 'too-old', receivedAt: daysAgo(30.1) })
  receive(db, { threadId: 'my-own', receivedAt: daysAgo(3), isFromMe: true })
  receive(db, { threadId: 'answered', receivedAt: daysAgo(4) })
  receive(db, { threadId: 'answered', receivedAt: daysAgo(2), isFromMe: true })
  for (const threadId of ['completed', 'hidden', 'snoozed', 'judged', 'gone']) {
    receive(db, { threadId, id: threadId, receivedAt: daysAgo(1) })
  }
  triage.complete('completed')
  triage.setHidden('hidden', daysAgo(0))
  triage.setSnooze('snoozed', '2999-01-01')
  triage.classify({ threadId: 'judged', urgencyScore: 1, category: 'fyi', confidence: 0, held: true })
  new MailMirror(db).markDeleted(['gone'])
  new ScanRepo(db).mark('sorter', 'older')

  const ids = (threads: { id: string }[]) => threads.map(({ id }) => id)
  expect(ids(mail.unclassifiedThreads())).toEqual(['snoozed', 'answered', 'older'])
  expect(ids(mail.unclassifiedThreads(1))).toEqual(['snoozed'])
  expect(mail.unclassifiedCount()).toBe(3)
  expect(ids(mail.unclassifiedThreads(-1, ''))).toEqual(['snoozed', 'answered', 'older', 'too-old'])

  expect(ids(mail.unroutedThreads())).toEqual(['judged', 'snoozed', 'hidden', 'completed', 'answered', 'my-own'])
  expect(mail.unroutedCount()).toBe(6)
  expect(mail.unroutedCount('')).toBe(7)
})

test('a search gives the newest match of each thread, with the words around it', () => {
  const filler = 'and so on '.repeat(20)
  receive(db, {
    threadId: 't1',
    id: 'm1',
    subject: 'Invoice',
    bodyText: `${filler}paid not yet ${filler}`,
    receivedAt: minute(1),
  })
  receive(db, { threadId: 't1', id: 'm2', bodyText: 'Paid, but not by us', receivedAt: minute(2) })
  receive(db, { threadId: 't1', id: 'm3', bodyText: 'Lunch?', receivedAt: minute(3) })
  receive(db, {
    threadId: 't2',
    id: 'm4',
    bodyText: 'Hello',
    attachmentText: 'Paid notwithstanding',
    receivedAt: minute(2),
  })
  receive(db, { threadId: 't3', id: 'm6', bodyText: 'paid', receivedAt: minute(9) })
  receive(db, { threadId: 't3', id: 'm5', bodyText: 'paid as well', receivedAt: minute(9) })

  const found = (text: string, limit?: number) => mail.search(text, limit).map(({ messageId }) => messageId)
  expect(found('NOT paid')).toEqual(['m4', 'm2'])
  expect(found('paid', 2)).toEqual(['m5', 'm4'])
  expect(found('invoice')).toEqual(['m1'])
  const [{ snippet } = { snippet: '' }] = mail.search('invoice paid')
  expect(snippet).toMatch(/^….*paid not yet.*…$|^Invoice$/)
  expect(snippet.split(' ').length).toBeLessThanOrEqual(14)
})

test('what a search shows of a text begins with a whole word, also where words are long', () => {
  receive(db, { threadId: 'ship', bodyText: `${'Donaudampfschifffahrtsgesellschaft '.repeat(30)}hat bezahlt` })
  expect(mail.search('bezahlt')[0]?.snippet).toMatch(/^…Donaudampfschifffahrtsgesellschaft .* hat bezahlt/)
})

test.each([
  ['art', 'The art of it.'],
  ['munchen in', 'München, in May.'],
  ['ärzte', 'ÄRZTE gesucht.'],
  ['the invoice', 'Invoice 12'],
])('a search for %j shows %j, however far down it stands', (text, words) => {
  receive(db, { threadId: 't', bodyText: `${'In the smart part, so to say. '.repeat(2000)}${words}` })
  expect(mail.search(text)[0].snippet).toContain(words)
})

test('a search is quick where a mail says the word on every line, and shows the first', () => {
  receive(db, { threadId: 't', bodyText: `${'and so on '.repeat(2000)}${'Kettle 12\n'.repeat(80_000)}` })
  let snippet = ''
  expect(threadMs(() => (snippet = mail.search('kettle 12 '.repeat(100))[0].snippet))).toBeLessThan(5000)
  expect(snippet).toMatch(/^…Kettle 12/)
})

test.each([
  ['', []],
  ['   ', []],
  ['"', []],
  ['*) OR (', []],
  ['subject:zoe', []],
  ['-zoe', ['m1']],
  ['ZOË ^caf*', ['m1']],
  ['Ke\u0301ller', ['m1']], // as macOS writes the names of files
  ['zoe_k', ['m1']],
  ['zoe _', ['m1']],
  ['打ち合わせ', ['m1']],
  ["zoe'; DROP TABLE message; --", []],
  [`${'zoe '.repeat(5000)}`, ['m1']],
])('a search for %j is only ever a search for words', (text, expected) => {
  receive(db, { threadId: 't', id: 'm1', subject: 'Zoë Keller', bodyText: 'At the Café. 打ち合わせの日程' })
  expect(mail.search(text).map(({ messageId }) => messageId)).toEqual(expected)
})

test('routes are counted by their exact names, and an unchanged one is not written', () => {
  for (const threadId of ['t1', 't2', 't3', 't4', 't5']) receive(db, { threadId })
  expect(mail.setRoute('t1', { branch: ' Harbour ', vendor: 'Acme' })).toEqual({
    previousBranch: null,
    previousVendor: null,
  })
  expect(mail.setRoute('t1', { branch: 'Harbour', vendor: 'Acme ' })).toBeNull()
  expect(mail.setRoute('unheard-of', { branch: 'Harbour' })).toBeNull()
  for (const threadId of ['t2', 't3']) mail.setRoute(threadId, { branch: 'harbour' })
  mail.setRoute('t4', { branch: 'Airport' })
  mail.setRoute('t5', { branch: 'Hidden' })
  new TriageRepo(db).setHidden('t5', minute(1))

  expect(mail.routeCounts()).toEqual({
    branches: [
      { name: 'harbour', threads: 2 },
      { name: 'Airport', threads: 1 },
      { name: 'Harbour', threads: 1 },
    ],
    vendors: [{ name: 'Acme', threads: 1 }],
  })
  expect(mail.setRoute('t1', { branch: ' ' })).toEqual({ previousBranch: 'Harbour', previousVendor: 'Acme' })
  expect(mail.knownRouteLabels()).toEqual({ branches: ['harbour', 'Airport'], vendors: [] })
})

test('the list of all mail shows each message with what its thread has come to', () => {
  receive(db, { threadId: 't1', id: 'm1', isRead: true, receivedAt: minute(1) })
  receive(db, { threadId: 't1', id: 'm2', isRead: true, receivedAt: minute(1) })
  receive(db, { threadId: 't2', id: 'm3', isRead: true, receivedAt: minute(3) })
  receive(db, { threadId: 't3', id: 'm4', receivedAt: minute(4) })
  const triage = new TriageRepo(db)
  const drafts = new DraftRepo(db)
  triage.setMarkedUnread('t1', minute(5))
  triage.setHidden('t3', minute(5))
  drafts.create({ threadId: 't1', to: [], bodyText: 'Yes' })
  drafts.create({ threadId: 't1', kind: 'nudge', to: [], bodyText: 'Well?' })
  mail.setRoute('t1', { vendor: 'Acme' })
  receive(db, { threadId: 't2', id: 'm5', isFromMe: true, receivedAt: minute(2) })

  expect(mail.recentMessages()).toMatchObject([
    { id: 'm3', is_read: 1, marked_unread: 0, draft_kind: null, draft_stale: null },
    { id: 'm5' },
    { id: 'm2', is_read: 0, marked_unread: 1, draft_kind: 'nudge', draft_state: 'pending', draft_stale: 0 },
    { id: 'm1' },
  ])
  expect(mail.recentMailCount()).toBe(4)
  expect(mail.recentMessages(1, { includeHidden: true })).toMatchObject([{ id: 'm4', hidden: 1 }])
  expect(mail.recentMailCount({ includeHidden: true })).toBe(5)
  expect(mail.recentMailCount({ route: { kind: 'vendor', name: 'Acme' } })).toBe(2)
  expect(mail.recentMessages(9, { route: { kind: 'vendor', name: 'acme' } })).toEqual([])

  receive(db, { threadId: 't1', receivedAt: '2999-01-01T00:00:00.000Z' })
  expect(mail.recentMessages(1)).toMatchObject([{ thread_id: 't1', draft_stale: 1 }])
})

test('mail is counted by message for the lists, and by thread for the agents', () => {
  receive(db, { threadId: 't1' })
  receive(db, { threadId: 't1', id: 'm2' })
  receive(db, { threadId: 't2' })
  receive(db, { threadId: 't3' })
  new MailMirror(db).markDeleted(['m2'])
  const triage = new TriageRepo(db)
  for (const threadId of ['t1', 't3']) triage.classify({ threadId, urgencyScore: 1, category: 'fyi', confidence: 1 })
  triage.setHidden('t3', minute(1))
  expect(mail.messageCountsByTracked()).toEqual({ all: 2, tracked: 1, untracked: 1 })
  expect(mail.trackedCounts()).toEqual({ tracked: 2, untracked: 1 })
  expect(new MailRepo(emptyMailbox()).messageCountsByTracked()).toEqual({ all: 0, tracked: 0, untracked: 0 })
})

test('a reply answers the newest message that can be answered', () => {
  receive(db, { threadId: 't', id: 'm1', internetMessageId: '<1@x>', receivedAt: minute(1), subject: ' ' })
  receive(db, { threadId: 't', id: 'm2', internetMessageId: '<2@x>', receivedAt: minute(1) })
  receive(db, { threadId: 't', id: 'm3', receivedAt: minute(2) })
  expect(mail.latestInternetMessageId('t')).toBe('<2@x>')
  expect(mail.threadMessages('t').map(({ id }) => id)).toEqual(['m1', 'm2', 'm3'])
  expect(mail.threadSubject('t')).toBeNull()
  expect(mail.latestInternetMessageId('unheard-of')).toBeNull()
  expect(mail.accountIdForThread('t')).toBe('account-1')
  expect(mail.threadsOfAccount('account-1', ['t', 'unheard-of'])).toEqual(new Set(['t']))
  expect(mail.threadsOfAccount('account-2', ['t'])).toEqual(new Set())
})
