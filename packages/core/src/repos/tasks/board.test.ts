import { emptyMailbox, receive } from '@tolvane/testkit/mail/received-mail.ts'
import { beforeEach, expect, test } from 'vitest'
import type { Db } from '../../db/store.ts'
import type { NewClassification } from '../agents/classification.ts'
import { TriageRepo } from '../agents/triage.ts'
import { DraftRepo } from '../compose/drafts.ts'
import { MailMirror } from '../mail/mail-mirror.ts'
import { BoardRepo, type BoardStage } from './board.ts'

let db: Db
let board: BoardRepo
let triage: TriageRepo
let drafts: DraftRepo

beforeEach(() => {
  db = emptyMailbox()
  board = new BoardRepo(db)
  triage = new TriageRepo(db)
  drafts = new DraftRepo(db)
})

const now = new Date('2026-03-09T08:30:00.000Z')

/** Receives a mail on a thread of its own, a week ago to the millisecond, and classifies it. */
function classifyMail(threadId: string, more: Partial<NewClassification> = {}) {
  receive(db, { threadId, subject: threadId, receivedAt: '2026-03-02T08:30:00.000Z' })
  triage.classify({ threadId, urgencyScore: 50, category: 'needs_decision', confidence: 1, ...more })
}

const column = (stage: BoardStage, ...request: Parameters<BoardRepo['columns']>) => {
  const found = board.columns(...request).find((other) => other.stage === stage)
  if (!found) throw new Error(`There is no column ${stage}.`)
  return found
}

/** Where each thread stands. */
const places = (...request: Parameters<BoardRepo['columns']>) =>
  Object.fromEntries(
    board.columns(...request).map(({ stage, cards }) => [stage, cards.map(({ threadId }) => threadId)]),
  )

test('a thread moves with its drafts and its completion, and stands in one column at most', () => {
  classifyMail('t')
  expect(places(now)).toEqual({ needs_decision: ['t'], drafted: [], waiting: [], closed: [] })
  const reply = drafts.create({ threadId: 't', to: [], bodyText: 'Yes', intent: 'Agrees' })
  drafts.create({ threadId: 't', kind: 'nudge', to: [], bodyText: 'Any news?', intent: 'Asks again' })
  drafts.approve(reply)
  expect(places(now)).toEqual({ needs_decision: [], drafted: ['t'], waiting: [], closed: [] })
  expect(column('drafted', now)).toMatchObject({ count: 1, cards: [{ detail: 'Asks again' }] })

  triage.complete('t')
  expect(places(now)).toEqual({ needs_decision: [], drafted: [], waiting: [], closed: ['t'] })
  expect(places(new Date(now.getTime() + 1)).closed).toEqual([])
  triage.reopen('t', 'awaiting_me')
  for (const { id } of drafts.liveOnThread('t')) drafts.discard(id)
  expect(places(now).needs_decision).toEqual(['t'])
  triage.hide('t', 'now')
  expect(board.columns(now).map(({ count }) => count)).toEqual([0, 0, 0, 0])
})

test('safety comes first, then dated work by its date, then the most urgent', () => {
  classifyMail('calm', { urgencyScore: 10 })
  classifyMail('urgent', { urgencyScore: 90 })
  classifyMail('later', { deadlineAt: '2026-04-01', urgencyScore: 90 })
  classifyMail('soon', { deadlineAt: '2026-03-10', urgencyScore: 10, reasoning: 'Ana wants a date' })
  classifyMail('that morning', { deadlineAt: '2026-03-10T08:00' })
  classifyMail('safety', { safety: true, urgencyScore: 1 })
  classifyMail('also calm', { urgencyScore: 10 })
  classifyMail('held', { held: true })
  classifyMail('reply', { category: 'needs_reply' })

  expect(places(now).needs_decision).toEqual(['safety', 'that morning', 'soon', 'later', 'urgent', 'calm', 'also calm'])
  const [safety, , soon] = column('needs_decision', now).cards
  expect(safety).toMatchObject({ safety: true, at: '2026-03-02T08:30:00.000Z', isDeadline: false })
  expect(soon).toEqual({
    threadId: 'soon',
    stage: 'needs_decision',
    title: 'soon',
    party: 'Ana Keller',
    detail: 'Ana wants a date',
    amountCents: null,
    at: '2026-03-10',
    isDeadline: true,
    lastMessageAt: '2026-03-02T08:30:00.000Z',
    safety: false,
    actionId: null,
  })
})

test('a thread on which the user wrote last is with whom they wrote to', () => {
  classifyMail('t', { category: 'waiting' })
  const receivedAt = '2026-03-03T08:30:00.000Z'
  receive(db, { threadId: 't', receivedAt, isFromMe: true, to: [{ name: 'Ben', address: 'ben@example.com' }] })
  expect(column('waiting', now).cards).toMatchObject([{ party: 'Ben' }])
})

test('a conversation whose mail is gone leaves the Board', () => {
  classifyMail('t')
  drafts.create({ threadId: 't', to: [], bodyText: 'Yes' })
  new MailMirror(db).markDeleted(['message-1'])
  expect(places(now)).toEqual({ needs_decision: [], drafted: [], waiting: [], closed: [] })
  triage.complete('t')
  expect(column('closed', now).count).toBe(0)
})

test('each column has its own page, and counts all its threads', () => {
  for (const threadId of ['a', 'b', 'c']) {
    classifyMail(threadId)
    classifyMail(`${threadId} waits`, { category: 'waiting' })
  }
  expect(places(now, 2, undefined, { waiting: 2 })).toMatchObject({ needs_decision: ['c', 'b'], waiting: ['a waits'] })
  expect(column('waiting', now, 2, undefined, { waiting: 9 })).toMatchObject({ count: 3, cards: [] })
})

test('a route shows the threads of that branch or vendor only', () => {
  for (const threadId of ['branch', 'vendor', 'neither']) classifyMail(threadId)
  db.exec(`
    UPDATE thread SET branch = 'Acme' WHERE id = 'branch';
    UPDATE thread SET vendor = 'Acme' WHERE id = 'vendor';
  `)
  expect(places(now, 25, { kind: 'branch', name: 'Acme' }).needs_decision).toEqual(['branch'])
  expect(places(now, 25, { kind: 'vendor', name: 'Acme' }).needs_decision).toEqual(['vendor'])
  expect(column('needs_decision', now, 25, { kind: 'vendor', name: "'" }).count).toBe(0)
})

test('an empty column says why, where there is a reason', () => {
  const reasons = () => board.columns(now).map(({ unavailable }) => unavailable?.split('.')[0])
  expect(reasons()).toEqual([undefined, 'No replies drafted yet', undefined, undefined])
  classifyMail('a')
  expect(reasons()).toEqual([undefined, 'No replies drafted yet', undefined, undefined])
  drafts.create({ threadId: 'a', to: [], bodyText: 'Yes' })
  expect(reasons()[0]).toBe('1 thread has a reply drafted, so they are in the next column')
  classifyMail('b')
  drafts.create({ threadId: 'b', to: [], bodyText: 'No' })
  expect(reasons()).toEqual([
    '2 threads have a reply drafted, so they are in the next column',
    undefined,
    undefined,
    undefined,
  ])
})
