import { beforeEach, expect, test } from 'vitest'
import { type Db, openStore } from '../../db/store.ts'
import { ChatRepo } from './chat.ts'

let db: Db
let chat: ChatRepo

beforeEach(() => {
  db = openStore({ file: ':memory:' })
  db.exec(`
    INSERT INTO account (id, email, connected_at) VALUES ('a', 'me@example.com', '');
    INSERT INTO thread (id, account_id, subject) VALUES ('t', 'a', 'Offer'), ('u', 'a', 'Invoice');
    INSERT INTO task (id, title, thread_id, created_at) VALUES ('k', 'Sign the offer', 't', '');
  `)
  chat = new ChatRepo(db)
})

const ask = (body: string, more = {}) => chat.append({ threadId: null, role: 'user', body, ...more })
const answer = (body: string, more = {}) => chat.append({ threadId: null, role: 'agent', body, ...more })
const snooze = { kind: 'snooze', label: 'Snooze until Friday', args: { until: '2026-07-03' } }

test('a conversation shows its latest turns in the order they were said, and no other conversation', () => {
  const bodies = Array.from({ length: 70 }, (_, index) => `Question ${index}`)
  for (const body of bodies) ask(body) // many within a millisecond
  ask('About the thread', { threadId: 't' })
  ask('About the task', { threadId: 't', taskId: 'k' })

  expect(chat.history(null).map(({ body }) => body)).toEqual(bodies.slice(-60))
  expect(chat.history(null, 2).map(({ body }) => body)).toEqual(bodies.slice(-2))
  expect(chat.history('t')).toMatchObject([{ body: 'About the thread', taskId: null }])
  expect(chat.history('t', 60, 'k')).toMatchObject([{ body: 'About the task', taskId: 'k' }])
})

test('an answer keeps its proposals with what they were based on', () => {
  const sourceRevisions = [{ threadId: 't', revision: 'r1' }]
  const turnId = answer('Shall I?', { threadId: 't' })
  const ids = chat.attachProposals(turnId, [
    { ...snooze, targetThreadId: 't', sourceRevisions },
    { kind: 'complete_task', label: 'Done', args: {}, taskRevision: 'r7' },
    { kind: 'hide', label: 'Hide', args: { __tolvane_target_thread_id: 'u' } },
  ])
  const none = {
    state: 'offered',
    actionId: null,
    targetThreadId: null,
    result: null,
    changed: null,
    taskRevision: null,
  }
  expect(chat.turn(turnId)?.proposals).toEqual([
    { ...none, ...snooze, id: ids[0], targetThreadId: 't', sourceRevisions },
    { ...none, kind: 'complete_task', label: 'Done', args: {}, id: ids[1], sourceRevisions: [], taskRevision: 'r7' },
    { ...none, kind: 'hide', label: 'Hide', args: {}, id: ids[2], sourceRevisions: [] },
  ])

  chat.deleteTurn(turnId)
  chat.deleteTurn(turnId)
  expect([chat.turn(turnId), chat.proposal(ids[0])]).toEqual([null, null])
})

test('a proposal acts on its own thread, else the one of the conversation, else the only one that was mentioned', () => {
  const threadOf = (turnId: string, more = {}) => {
    const [id] = chat.attachProposals(turnId, [{ ...snooze, ...more }])
    return chat.proposal(id)?.threadId
  }
  ask('And @Invoice?', { refs: ['u'] })
  ask('About the thread', { threadId: 't', refs: ['u'] })
  const mentioned = answer('Yes')
  expect(threadOf(mentioned)).toBe('u')
  expect(threadOf(mentioned, { targetThreadId: 't' })).toBe('t')
  expect(threadOf(answer('Yes', { threadId: 't' }))).toBe('t')
  ask('Both?', { refs: ['t', 'u'] })
  expect(threadOf(answer('Yes'))).toBeNull()
  expect(threadOf(mentioned)).toBe('u')
})

test('applying one proposal keeps the others of its answer valid', () => {
  db.exec(`
    INSERT INTO action (id, agent, type, target_kind, target_id, summary, created_at)
      VALUES ('act', 'vesk', 'task.owner', 'task', 'k', '', '')
  `)
  const turnId = answer('Two things', { threadId: 't', taskId: 'k' })
  const proposal = { kind: 'set_task_owner', label: 'Ana', args: { owner: 'Ana' }, taskRevision: 'r1' }
  const [applied, declined, offered] = chat.attachProposals(turnId, [proposal, proposal, proposal])
  const [elsewhere] = chat.attachProposals(answer('Another'), [proposal])

  chat.setProposalState(declined, 'declined')
  chat.setProposalState(applied, 'applied', 'act', { summary: 'Ana owns it.', changed: true })
  chat.refreshOfferedTaskRevision(turnId, 'r2')

  const stored = (id: string) => chat.proposal(id)?.proposal
  expect(stored(applied)).toMatchObject({
    state: 'applied',
    actionId: 'act',
    result: 'Ana owns it.',
    changed: true,
    taskRevision: 'r1',
    args: { owner: 'Ana' },
  })
  expect(stored(declined)).toMatchObject({ state: 'declined', actionId: null, taskRevision: 'r1' })
  expect(stored(offered)).toMatchObject({ state: 'offered', taskRevision: 'r2', args: { owner: 'Ana' } })
  expect(stored(elsewhere)).toMatchObject({ taskRevision: 'r1' })
})

test('one damaged row does not take the conversation with it', () => {
  const turnId = answer('Yes')
  const [id, second] = chat.attachProposals(turnId, [snooze, snooze])
  db.prepare('UPDATE chat_message SET refs = ?').run('["t", 7, null]')
  db.prepare('UPDATE chat_proposal SET args = ? WHERE id = ?').run('{"until":', id)
  db.prepare('UPDATE chat_proposal SET args = ? WHERE id = ?').run(
    JSON.stringify({
      until: 'Friday',
      __tolvane_result_changed: 'yes',
      __tolvane_task_revision: 7,
      __tolvane_source_revisions: [null, { threadId: 't' }, { threadId: 't', revision: 'r', more: 1 }],
    }),
    second,
  )
  expect(chat.history(null)).toMatchObject([
    {
      refs: ['t'],
      proposals: [
        { args: {} },
        {
          args: { until: 'Friday' },
          changed: null,
          taskRevision: null,
          sourceRevisions: [{ threadId: 't', revision: 'r' }],
        },
      ],
    },
  ])
  db.prepare('UPDATE chat_message SET refs = ?').run('{"t":1}')
  expect(chat.turn(turnId)?.refs).toEqual([])
})

test('the list of conversations has the latest first, each with its name and what is still offered', () => {
  ask('Hello')
  ask('About the task', { threadId: 't', taskId: 'k' })
  const [declined] = chat.attachProposals(answer('Yes', { threadId: 't', taskId: 'k' }), [snooze, snooze, snooze])
  chat.setProposalState(declined, 'declined')
  ask('About the thread', { threadId: 't' })

  expect(chat.conversations()).toMatchObject([
    { threadId: 't', taskId: null, subject: 'Offer', turns: 1, offered: 0 },
    { threadId: 't', taskId: 'k', subject: 'Sign the offer', turns: 2, offered: 2 },
    { threadId: null, taskId: null, subject: null, turns: 1, offered: 0 },
  ])
  expect(chat.conversations(1)).toHaveLength(1)
})
