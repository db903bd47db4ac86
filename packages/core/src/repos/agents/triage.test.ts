import { emptyMailbox, receive } from '@tolvane/testkit/mail/received-mail.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Db } from '../../db/store.ts'
import { Journal } from '../../journal.ts'
import { MailMirror } from '../mail/mail-mirror.ts'
import type { NewClassification } from './classification.ts'
import { TriageRepo } from './triage.ts'

let db: Db
let triage: TriageRepo

beforeEach(() => {
  db = emptyMailbox()
  triage = new TriageRepo(db)
})

afterEach(() => {
  vi.useRealTimers()
})

const classify = (threadId: string, more: Partial<NewClassification> = {}) =>
  triage.classify({ threadId, urgencyScore: 50, category: 'needs_reply', confidence: 0.9, ...more })

/** Receives a mail on a thread of its own and classifies it. */
function classifyMail(threadId: string, more: Partial<NewClassification> = {}, receivedAt?: string) {
  receive(db, { threadId, ...(receivedAt && { receivedAt }) })
  return classify(threadId, more)
}

const filedAs = (threadId: string) =>
  db.prepare('SELECT status, tracked FROM thread WHERE id = ?').raw().get(threadId) as [string, number]

const queued = (filter?: Parameters<TriageRepo['queue']>[0]) => triage.queue(filter).map((row) => row.threadId)

test('a judgement takes the place of the one before it, and its undo brings that back', () => {
  const first = classifyMail('t', { category: 'waiting' })
  triage.complete('t')
  const second = classify('t')
  expect(second.supersededId).toBe(first.id)
  expect(triage.byId(first.id)?.superseded_by).toBe(second.id)
  expect(filedAs('t')).toEqual(['awaiting_me', 1])

  triage.unclassify(second.id)
  expect(triage.byId(second.id)).toBeNull()
  expect(triage.current('t')?.id).toBe(first.id)
  expect(filedAs('t')).toEqual(['waiting', 1])

  triage.unclassify(first.id)
  expect(triage.current('t')).toBeNull()
  expect(filedAs('t')).toEqual(['active', 0])
})

test('undoing a judgement opens no thread that the user has closed since', () => {
  classifyMail('t', { category: 'waiting' })
  const { id } = classify('t')
  triage.complete('t')
  triage.unclassify(id)
  expect(triage.current('t')?.category).toBe('waiting')
  expect(filedAs('t')).toEqual(['completed', 1])
})

test('undoing a judgement that new mail has retired leaves the new mail to the Reviewer', () => {
  const first = classifyMail('t', { category: 'waiting' })
  const second = classify('t')
  receive(db, { threadId: 't' })
  const retired = filedAs('t')

  triage.unclassify(second.id)
  expect(triage.current('t')).toBeNull()
  expect(filedAs('t')).toEqual(retired)
  triage.unclassify(first.id)
  expect(filedAs('t')).toEqual(retired)
})

test('judgements can be undone in any order, and one is current at most', () => {
  const [first, second, third] = [classifyMail('t', { category: 'fyi' }), classify('t'), classify('t')]
  triage.unclassify(second.id)
  expect(triage.current('t')?.id).toBe(third.id)
  triage.unclassify(third.id)
  expect(triage.current('t')?.id).toBe(first.id)
  expect(filedAs('t')).toEqual(['active', 1])
})

test('a judgement that the store refuses changes nothing', () => {
  const { id } = classifyMail('t', { urgencyScore: 99.5 })
  expect(triage.current('t')?.urgency_score).toBe(100)
  expect(() => classify('t', { urgencyScore: 100.5 })).toThrow('CHECK')
  expect(() => classify('t', { confidence: 1.1 })).toThrow('CHECK')
  expect(triage.current('t')?.id).toBe(id)
})

test('the queue begins with what needs the user most, and is cut only then', () => {
  classifyMail('untracked', { category: 'untracked', urgencyScore: 95, deadlineAt: '2026-01-01' })
  classifyMail('fyi', { category: 'fyi', urgencyScore: 99 })
  classifyMail('urgent', { urgencyScore: 90 })
  classifyMail('year', { urgencyScore: 80, deadlineAt: '2026' })
  classifyMail('now', { urgencyScore: 70, deadlineAt: 'now' })
  classifyMail('words', { urgencyScore: 60, deadlineAt: '2026-03-05 or so' })
  classifyMail('no day', { urgencyScore: 50, deadlineAt: '2026-02-30' })
  classifyMail('later', { urgencyScore: 90, deadlineAt: '2026-04-01' })
  classifyMail('evening', { deadlineAt: new Date(2026, 2, 5, 23, 30).toISOString() })
  classifyMail('morning', { deadlineAt: '2026-03-05T08:00' })
  classifyMail('that day', { urgencyScore: 2, deadlineAt: '2026-03-05' })
  classifyMail('overdue', { urgencyScore: 1, deadlineAt: '2026-02-01' })
  classifyMail('held', { category: 'fyi', urgencyScore: 1, held: true })

  const byAttention = [
    ...['held', 'overdue', 'morning', 'evening', 'that day', 'later'],
    ...['urgent', 'year', 'now', 'words', 'no day', 'fyi', 'untracked'],
  ]
  expect(queued()).toEqual(byAttention)
  expect(queued({ limit: 3 })).toEqual(byAttention.slice(0, 3))
  expect(queued({ category: 'fyi' })).toEqual(['fyi'])
})

test('equally urgent threads stand by their last message, then always in the same order', () => {
  const ids = ['a', 'b', 'c', 'd'].map((threadId) => ({ threadId, id: classifyMail(threadId).id }))
  classifyMail('newest', {}, '2026-03-03T08:30:00.000Z')
  const inOrder = ids.toSorted((a, b) => (a.id < b.id ? -1 : 1)).map(({ threadId }) => threadId)
  expect(queued()).toEqual(['newest', ...inOrder])
})

test('the counts tell the same as the queue, and a held thread counts as held only', () => {
  const today = '2026-03-10'
  for (const threadId of ['reply', 'due back', 'asleep', 'hidden', 'done']) classifyMail(threadId)
  classifyMail('unsure', { category: 'needs_decision', held: true })
  classifyMail('decision', { category: 'needs_decision' })
  triage.snooze('due back', today)
  triage.snooze('asleep', '2026-03-11')
  triage.hide('hidden', '2026-03-10T08:00:00.000Z')
  triage.complete('done')
  receive(db, { threadId: 'gone', id: 'gone' })
  classify('gone')
  new MailMirror(db).markDeleted(['gone'])

  expect(filedAs('unsure')).toEqual(['active', 0])
  expect(queued({ today }).toSorted()).toEqual(['decision', 'due back', 'reply', 'unsure'])
  expect(triage.counts(today)).toEqual({
    needs_decision: 1,
    needs_reply: 2,
    waiting: 0,
    fyi: 0,
    untracked: 0,
    held: 1,
    all: 4,
  })
})

const judged = () =>
  new Journal(db).record({
    agent: 'reviewer',
    type: 'classify',
    targetKind: 'thread',
    targetId: 't',
    summary: 'Classified a thread',
    reversible: false,
  })

test('a row of the queue names who wrote last, and the latest verdict on its judgement', () => {
  const jonas = { name: 'Jonas', address: 'jonas@kestrel.example' }
  receive(db, { threadId: 't', receivedAt: '2026-03-04T08:30:00.000Z', from: jonas })
  receive(db, { threadId: 't', subject: 'Offer' })
  const actionId = judged()
  triage.setActionId(classify('t').id, actionId)
  triage.recordFeedback(actionId, 'good')
  triage.recordFeedback(actionId, 'wrong', 'Not urgent')

  expect(triage.queue()).toMatchObject([
    { subject: 'Offer', fromName: 'Jonas', fromAddress: jonas.address, messageCount: 2, actionId, verdict: 'wrong' },
  ])
  expect(triage.feedbackFor(actionId)).toEqual({ verdict: 'wrong', note: 'Not urgent' })
  expect(() => triage.recordFeedback('no action', 'good')).toThrow('FOREIGN KEY')
})

test.each([
  [
    'the first recipient',
    { to: [{ address: 'ben@example.com' }, { name: 'Cem', address: 'cem@example.com' }] },
    'ben@example.com',
  ],
  ['the user, where nobody else is known', { to: [] }, 'me@tolvane.example'],
])('a thread that waits for an answer names %s', (_, sent, address) => {
  receive(db, { threadId: 't' })
  receive(db, { threadId: 't', from: { address: 'me@tolvane.example' }, isFromMe: true, ...sent })
  classify('t', { category: 'waiting' })
  expect(triage.queue()).toMatchObject([{ fromName: null, fromAddress: address }])
})

test('the agreement with an agent is the share of good verdicts of the last days', () => {
  expect(triage.agreement('reviewer')).toEqual({ rate: null, judged: 0 })
  vi.useFakeTimers({ now: new Date('2026-03-01') })
  for (const verdict of ['wrong', 'good', 'good', 'good'] as const) triage.recordFeedback(judged(), verdict)
  vi.setSystemTime('2026-03-31')
  expect(triage.agreement('reviewer')).toEqual({ rate: 0.75, judged: 4 })
  expect(triage.agreement('sorter')).toEqual({ rate: null, judged: 0 })
  vi.setSystemTime('2026-04-01')
  expect(triage.agreement('reviewer')).toEqual({ rate: null, judged: 0 })
})

test('what is done to a thread tells what was before, or that there was nothing to do', () => {
  classifyMail('t')
  expect(triage.complete('t')).toEqual({ previousStatus: 'awaiting_me' })
  expect(triage.complete('t')).toBeNull()
  expect(triage.snooze('t', '2026-03-11')).toEqual({ previousSnoozedUntil: null })
  expect(triage.snooze('t', '2026-03-12')).toEqual({ previousSnoozedUntil: '2026-03-11' })
  expect(triage.markUnread('t', 'now')).toEqual({ previousMarkedUnreadAt: null })
  expect(triage.markUnread('t', null)).toEqual({ previousMarkedUnreadAt: 'now' })
  expect(triage.hide('t', 'now')).toEqual({ previousHiddenAt: null })
  expect([triage.hiddenCount(), triage.restoreAllHidden(), triage.hiddenCount()]).toEqual([1, 1, 0])
  for (const nothing of [
    triage.complete('x'),
    triage.snooze('x', ''),
    triage.hide('x', ''),
    triage.markUnread('x', ''),
  ]) {
    expect(nothing).toBeNull()
  }
})
