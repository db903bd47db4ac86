import { emptyMailbox, receive } from '@tolvane/testkit/mail/received-mail.ts'
import { beforeEach, expect, test } from 'vitest'
import type { Db } from '../../db/store.ts'
import type { NewClassification } from '../agents/classification.ts'
import { TriageRepo } from '../agents/triage.ts'
import { CalendarRepo, type CalendarRequest } from './calendar.ts'
import { TaskRepo } from './tasks.ts'

process.env.TZ = 'America/Los_Angeles'

let db: Db
let tasks: TaskRepo
let triage: TriageRepo

beforeEach(() => {
  db = emptyMailbox()
  tasks = new TaskRepo(db)
  triage = new TriageRepo(db)
})

function classifyMail(threadId: string, more: Partial<NewClassification> = {}) {
  receive(db, { threadId, subject: threadId })
  triage.classify({ threadId, urgencyScore: 50, category: 'needs_reply', confidence: 1, ...more })
}

/** The week from Monday, 9 March, seen on its Wednesday. */
const range = (request: Partial<CalendarRequest> = {}) =>
  new CalendarRepo(db).range({
    startDay: '2026-03-09',
    endDay: '2026-03-16',
    includeCompleted: false,
    now: new Date('2026-03-11T23:00:00-07:00'),
    ...request,
  })

const lines = (entries: ReturnType<typeof range>['entries']) =>
  entries.map(({ day, kind, title, meta }) => [day, kind, title, meta].join(' | '))

test('tasks, deadlines and snoozed threads stand on their local day', () => {
  receive(db, { threadId: 'mail' })
  tasks.create({ title: 'evening', dueAt: '2026-03-10T04:00:00.000Z' })
  tasks.create({ title: 'from mail', dueAt: '2026-03-10', threadId: 'mail' })
  tasks.create({ title: 'delegated', dueAt: '2026-03-10', owner: 'Jonas', threadId: 'mail' })
  classifyMail('reply', { deadlineAt: '2026-03-10' })
  classifyMail('decision', { deadlineAt: '2026-03-15T23:30', category: 'needs_decision' })
  classifyMail('unsure', { deadlineAt: '2026-03-12', category: 'fyi', held: true })
  classifyMail('waiting', { deadlineAt: '2026-03-12', category: 'waiting' })
  classifyMail('fyi', { deadlineAt: '2026-03-12', category: 'fyi' })
  classifyMail('next week', { deadlineAt: '2026-03-16' })
  for (const threadId of ['back today', 'was back']) classifyMail(threadId)
  triage.snooze('back today', '2026-03-11')
  triage.snooze('was back', '2026-03-10')

  expect(lines(range().entries)).toEqual([
    '2026-03-09 | task | evening | Personal task',
    '2026-03-10 | mail_deadline | reply | Reply deadline',
    '2026-03-10 | task | from mail | Ana Keller',
    '2026-03-10 | follow_up | delegated | Jonas',
    '2026-03-11 | snooze | back today | Returns · Ana Keller',
    '2026-03-12 | mail_deadline | unsure | Needs your review',
    '2026-03-12 | follow_up | waiting | Waiting · Ana Keller',
    '2026-03-15 | mail_deadline | decision | Decision deadline',
  ])
})

test('what stands for a conversation knows its newest message', () => {
  const receivedAt = '2026-03-08T09:00:00.000Z'
  for (const threadId of ['reply', 'snoozed']) receive(db, { threadId, receivedAt })
  classifyMail('reply', { deadlineAt: '2026-03-10' })
  classifyMail('snoozed')
  triage.snooze('snoozed', '2026-03-12')
  tasks.create({ title: 'from mail', threadId: 'reply', dueAt: '2026-03-13' })
  expect(range().entries.map(({ title, lastMessageAt }) => [title, lastMessageAt])).toEqual([
    ['reply', receivedAt],
    ['snoozed', receivedAt],
    ['from mail', null],
  ])
})

test('an open task stands for the deadline of its mail on the same day', () => {
  classifyMail('same day', { deadlineAt: '2026-03-11' })
  classifyMail('other day', { deadlineAt: '2026-03-11', category: 'waiting' })
  classifyMail('done', { deadlineAt: '2026-03-11' })
  classifyMail('undated', { category: 'waiting' })
  classifyMail('undated too', { category: 'waiting' })
  tasks.create({ title: 'a task', threadId: 'same day', dueAt: '2026-03-12T05:00:00.000Z' })
  tasks.create({ title: 'another', threadId: 'other day', dueAt: '2026-03-12' })
  tasks.complete(tasks.create({ title: 'completed', threadId: 'done', dueAt: '2026-03-11' }))
  tasks.create({ title: 'some day', threadId: 'undated', dueAt: 'soon' })

  const titles = (entries: ReturnType<typeof range>['entries']) => entries.map(({ title }) => title)
  expect(titles(range().entries)).toEqual(['done', 'other day', 'a task', 'another'])
  expect(titles(range({ includeCompleted: true }).entries)).toEqual([
    ...['done', 'completed', 'other day', 'a task', 'another'],
  ])
  expect(titles(range().unscheduled)).toEqual(['undated too', 'some day'])
})

test('only what lies before the range and before today is overdue', () => {
  tasks.create({ title: 'Tuesday', dueAt: '2026-03-10' })
  tasks.complete(tasks.create({ title: 'completed', dueAt: '2026-03-10' }))
  tasks.complete(tasks.create({ title: 'completed some day' }))
  const counts = (startDay: string) => {
    const { entriesTotal, overdueTotal, unscheduledTotal } = range({ startDay, includeCompleted: true })
    return { entriesTotal, overdueTotal, unscheduledTotal }
  }
  expect(counts('2026-03-09')).toEqual({ entriesTotal: 2, overdueTotal: 0, unscheduledTotal: 0 })
  expect(counts('2026-03-11')).toEqual({ entriesTotal: 0, overdueTotal: 1, unscheduledTotal: 0 })
  expect(range({ startDay: '2026-03-11', now: new Date('2026-03-10T12:00:00-07:00') }).overdueTotal).toBe(0)
})

test('long lists are cut, and what was cut is counted', () => {
  db.transaction(() => {
    for (let number = 0; number < 1100; number++) {
      tasks.create({ title: `${number}`, dueAt: '2026-03-10', owner: number < 100 ? 'Ana' : null })
      if (number < 101) tasks.create({ title: 'some day' })
    }
  })()
  const { entries, entriesTotal, entriesByKind, unscheduled, unscheduledTotal } = range()
  expect([entries.length, entriesTotal, unscheduled.length, unscheduledTotal]).toEqual([1000, 1100, 100, 101])
  expect(entriesByKind).toEqual({ task: 1000, follow_up: 100, mail_deadline: 0, snooze: 0 })
})
