import { emptyMailbox, receive } from '@tolvane/testkit/mail/received-mail.ts'
import { beforeEach, expect, test } from 'vitest'
import type { Db } from '../../db/store.ts'
import { Journal } from '../../journal.ts'
import type { NewClassification } from '../agents/classification.ts'
import { TriageRepo } from '../agents/triage.ts'
import { DraftRepo } from '../compose/drafts.ts'
import { type NewTask, TaskRepo } from './tasks.ts'

let db: Db
let tasks: TaskRepo

beforeEach(() => {
  db = emptyMailbox()
  tasks = new TaskRepo(db)
})

const now = new Date(2026, 2, 20, 12)

const create = (title: string, more: Partial<NewTask> = {}) => tasks.create({ title, ...more })

const titles = (list: readonly { title: string }[]) => list.map(({ title }) => title)

test('open tasks stand by their due date, then as they were written, and completed ones the last one first', () => {
  create('undated')
  create('later', { dueAt: '2026-04-01' })
  create('first', { dueAt: '2026-03-19' })
  create('second', { dueAt: '2026-03-19' })
  create('unreadable', { dueAt: 'soon' })
  create('delegated', { owner: ' Ana ', dueAt: '2026-03-20' })
  const done = ['done', 'done too'].map((title) => create(title, { dueAt: '2026-01-01' }))
  for (const id of done) tasks.complete(id)

  expect(titles(tasks.list())).toEqual(['first', 'second', 'later', 'unreadable', 'undated'])
  expect(titles(tasks.list('mine', now, 2))).toEqual(['first', 'second'])
  expect(titles(tasks.list('delegated'))).toEqual(['delegated'])
  expect(titles(tasks.list('overdue', now))).toEqual(['first', 'second'])
  expect(titles(tasks.list('done'))).toEqual(['done too', 'done'])
  expect(tasks.counts(now)).toEqual({ mine: 5, delegated: 1, overdue: 2, done: 2, open: 6 })
})

test('a task tells of the mail that it came from, or else of the newest on its thread', () => {
  receive(db, { id: 'source', threadId: 't', from: { address: 'ana@kestrel.example' }, preview: 'Please send it' })
  receive(db, {
    threadId: 't',
    from: { name: 'Jonas' },
    preview: 'And the list?',
    receivedAt: '2026-03-04T08:30:00.000Z',
  })
  new TriageRepo(db).classify({ threadId: 't', urgencyScore: 1, category: 'fyi', confidence: 1, safety: true })
  create('from a mail', { threadId: 't', sourceMessageId: 'source' })
  create('from a thread', { threadId: 't' })
  create('from nowhere')

  expect(tasks.list()).toMatchObject([
    { from: 'ana@kestrel.example', sourcePreview: 'Please send it', safety: true },
    { from: 'Jonas', sourcePreview: 'And the list?', sourceReceivedAt: '2026-03-04T08:30:00.000Z', safety: true },
    { from: null, sourcePreview: null, sourceReceivedAt: null, threadSubject: null, safety: false },
  ])
  expect(titles(tasks.forThread('t'))).toEqual(['from a mail', 'from a thread'])
})

test('the status follows the owner only while nothing else has set it', () => {
  expect(() => create('  ')).toThrow('A task needs a title.')
  const id = create(' Send the list ')
  const state = () => {
    const task = tasks.byId(id)
    return [task?.title, task?.owner, task?.status]
  }
  expect(state()).toEqual(['Send the list', null, 'open'])
  expect(tasks.setOwner(id, ' Ana ')).toEqual({ previousOwner: null })
  expect(state()).toEqual(['Send the list', 'Ana', 'assigned'])
  tasks.setOwner(id, ' ')
  expect(state()).toEqual(['Send the list', null, 'assigned'])
  tasks.setStatus(id, 'needs_decision')
  tasks.setOwner(id, 'Jonas')
  expect(state()).toEqual(['Send the list', 'Jonas', 'needs_decision'])
})

test('completing and reopening a task can each be taken back', () => {
  const id = create('Send the list', { owner: 'Ana', status: 'needs_decision' })
  expect(tasks.complete(id)).toEqual({ previousStatus: 'needs_decision' })
  expect(tasks.complete(id)).toBeNull()
  const completedAt = tasks.byId(id)?.completed_at
  expect(tasks.reopenForWork(id)).toEqual({ previousCompletedAt: completedAt, status: 'assigned' })
  expect(tasks.reopenForWork(id)).toBeNull()
  tasks.restoreCompleted(id, completedAt ?? '')
  expect(tasks.byId(id)).toMatchObject({ status: 'done', completed_at: completedAt })
  tasks.reopen(id, 'needs_decision')
  expect(tasks.byId(id)).toMatchObject({ status: 'needs_decision', completed_at: null })
})

test('the revision of a task changes with what the user can see of it, and comes back when that does', () => {
  const id = create('Send the list')
  const revision = tasks.revision(id) ?? ''
  expect(revision).toMatch(/^[0-9a-f]{32}$/)
  const actionId = new Journal(db).record({
    agent: 'system',
    type: 'task.write',
    targetKind: 'task',
    targetId: id,
    summary: 'Wrote a task',
    reversible: false,
  })
  tasks.setActionId(id, actionId)
  expect(tasks.revisionIsCurrent(id, revision)).toBe(true)

  expect(tasks.setDue(id, '2026-03-20')).toEqual({ previousDueAt: null })
  expect(tasks.revisionIsCurrent(id, revision)).toBe(false)
  tasks.setDue(id, null)
  expect(tasks.revisionIsCurrent(id, revision)).toBe(true)

  expect(tasks.addNote(id, '  ')).toBeNull()
  const [first, second] = [tasks.addNote(id, ' Asked Ana '), tasks.addNote(id, 'She has it')]
  expect(tasks.detail(id)?.notes).toEqual([first, second])
  expect(first?.body).toBe('Asked Ana')
  expect(tasks.revisionIsCurrent(id, revision)).toBe(false)
  for (const note of [first, second]) tasks.removeNote(note?.id ?? '')
  expect(tasks.revisionIsCurrent(id, revision)).toBe(true)

  tasks.remove(id)
  expect([tasks.revision(id), tasks.detail(id), tasks.addNote(id, 'Late')]).toEqual([null, null, null])
})

test('the Chaser gets what others owe by today, until a nudge waits for the user', () => {
  const drafts = new DraftRepo(db)
  const triage = new TriageRepo(db)
  const threads = ['due', 'nudged', 'replied', 'closed', 'queued', 'tomorrow']
  for (const threadId of threads) receive(db, { threadId })
  const owed = (threadId: string, dueAt = '2026-03-20') => create(threadId, { threadId, owner: 'Ana', dueAt })
  const ids = threads.map((threadId) => owed(threadId, threadId === 'tomorrow' ? '2026-03-21' : undefined))
  create('no thread', { owner: 'Ana', dueAt: '2026-03-01' })
  create('my own', { threadId: 'due', dueAt: '2026-03-01' })
  create('undated', { threadId: 'due', owner: 'Ana' })
  const nudge = drafts.create({ threadId: 'nudged', kind: 'nudge', to: [], bodyText: 'Any news?' })
  drafts.create({ threadId: 'replied', to: [], bodyText: 'Thank you' })
  triage.complete('closed')
  expect(tasks.markNudgeQueued(ids[4] ?? '')).toEqual({ previousStatus: 'assigned' })
  expect(tasks.markNudgeQueued(ids[4] ?? '')).toBeNull()

  expect(titles(tasks.chaseable(now))).toEqual(['due', 'replied'])
  drafts.discard(nudge)
  expect(titles(tasks.chaseable(now))).toEqual(['due', 'nudged', 'replied'])
  expect(titles(tasks.chaseable(now, 1))).toEqual(['due'])
  expect(tasks.chaseableCount(now)).toBe(3)
})

test('the Tasker gets the threads that ask for something, each once until new mail comes', () => {
  const triage = new TriageRepo(db)
  const classifyMail = (threadId: string, more: Partial<NewClassification>) => {
    receive(db, { threadId })
    triage.classify({ threadId, urgencyScore: 50, category: 'waiting', confidence: 1, ...more })
  }
  classifyMail('waiting', {})
  classifyMail('urgent', { category: 'needs_reply', urgencyScore: 90 })
  classifyMail('safety', { category: 'needs_decision', urgencyScore: 1, safety: true })
  classifyMail('fyi', { category: 'fyi' })
  classifyMail('held', { held: true })
  classifyMail('closed', {})
  triage.complete('closed')
  const pending = () => tasks.pendingThreads().map(({ id }) => id)

  expect(pending()).toEqual(['safety', 'urgent', 'waiting'])
  tasks.markScanned('urgent')
  expect(pending()).toEqual(['safety', 'waiting'])
  classifyMail('urgent', {})
  tasks.markScanned('waiting')
  tasks.clearScanned('waiting')
  expect(tasks.pendingCount()).toBe(3)
})
