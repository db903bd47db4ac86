import { beforeEach, expect, test, vi } from 'vitest'
import { type Db, openStore } from '../../db/store.ts'
import { Journal } from '../../journal.ts'
import { ComposeRepo, SEND_UNDO_MS } from './compose.ts'
import type { ComposeState } from './compose-draft.ts'
import { toDraftItem } from './draft-item.ts'
import { DraftRepo } from './drafts.ts'

let db: Db
let drafts: DraftRepo
let compose: ComposeRepo

beforeEach(() => {
  db = openStore({ file: ':memory:' })
  db.exec(`
    INSERT INTO account (id, email, connected_at) VALUES ('a', 'me@example.com', '');
    INSERT INTO thread (id, account_id, subject) VALUES ('t', 'a', ' Offer ');
  `)
  drafts = new DraftRepo(db)
  compose = new ComposeRepo(db)
})

const ana = { name: 'Ana', address: 'ana@example.com' }

const write = (bodyText: string, more = {}) => drafts.create({ threadId: 't', to: [ana], bodyText, ...more })

/** Brings the agent's draft into the composer. */
function copy(id: string): void {
  const draft = drafts.byId(id)
  compose.importLegacy({
    id,
    accountId: 'a',
    threadId: 't',
    mode: draft?.kind ?? 'reply',
    origin: draft?.kind === 'nudge' ? 'chaser' : 'drafter',
    to: [ana],
    bodyText: draft?.body_text,
    createdAt: draft?.created_at ?? '',
    updatedAt: draft?.updated_at ?? '',
  })
}

/** Takes the copy as far on its way out as it says. */
function sendCopy(id: string, until: ComposeState): void {
  compose.queueSend(id, compose.mustById(id).revision)
  if (until === 'queued') return
  const { sendAttemptId } = compose.claimSend(id, Date.now() + SEND_UNDO_MS)
  if (until === 'send_unknown') compose.markSendFailed(id, 'The connection broke.', true)
  if (until === 'sent') compose.markSent(id, sendAttemptId)
}

/** What the Drafter does to undo its writing. */
const undoWriting = (id: string, replaced: string) =>
  db.transaction(() => {
    drafts.remove(id)
    drafts.restoreDiscarded(replaced, 'pending')
  })()

const states = (...ids: string[]) => ids.map((id) => drafts.byId(id)?.state)
const copyStates = (...ids: string[]) => ids.map((id) => compose.byId(id)?.state)

test('a thread has one live draft of each kind, the latest', () => {
  const first = write(' First ')
  const nudge = write('Ana?', { kind: 'nudge' })
  const second = write('Second')
  expect(states(first, nudge, second)).toEqual(['discarded', 'pending', 'pending'])
  expect(drafts.liveFor('t')?.id).toBe(second)
  expect(drafts.liveOnThread('t').map(({ id }) => id)).toEqual([nudge, second])
  expect(drafts.byId(first)?.body_text).toBe('First')
  expect(() => write(' ', { threadId: '' })).toThrow('A draft needs a body.')
  expect(() => write('Text', { threadId: '' })).toThrow('A draft must reference the thread it replies to.')
})

test('what the user does to a draft tells what it was before, or that nothing changed', () => {
  const id = write('Text')
  expect([drafts.approve(id), drafts.approve(id)]).toEqual([{ previousState: 'pending' }, null])
  expect(drafts.edit(id, ' Text ')).toBeNull()
  expect(drafts.edit(id, ' Better ')).toEqual({ previousBody: 'Text', previousState: 'approved' })
  expect(() => drafts.edit(id, ' ')).toThrow('A draft needs a body.')
  expect(drafts.byId(id)).toMatchObject({ body_text: 'Better', state: 'editing' })
  expect([drafts.discard(id), drafts.discard(id)]).toEqual([{ previousState: 'editing' }, null])
  expect([drafts.approve(id), drafts.edit(id, ' '), drafts.discard('nothing')]).toEqual([null, null, null])
})

test('undoing an approval, an edit and a discard puts back what was there', () => {
  const id = write('Text')
  drafts.approve(id)
  drafts.restoreUnsent(id, 'pending')
  expect(states(id)).toEqual(['pending'])
  drafts.edit(id, 'Better')
  drafts.restore(id, 'Text', 'pending')
  expect(drafts.byId(id)).toMatchObject({ body_text: 'Text', state: 'pending' })

  drafts.discard(id)
  drafts.restoreState(id, 'sent')
  expect(states(id)).toEqual(['discarded'])
  expect(() => drafts.restoreUnsent(id, 'pending')).toThrow("This draft was discarded, so it can't be undone.")
  drafts.restoreState(id, 'approved')
  drafts.restoreState(id, 'pending')
  expect(states(id)).toEqual(['approved'])

  const newer = write('Newer')
  expect(() => drafts.restore(id, 'Text', 'pending')).toThrow("A newer draft replaced this one, so it can't be undone.")
  expect(() => drafts.restoreState(id, 'pending')).toThrow(
    'A newer reply on this thread is already waiting for you. Discard that one first, then undo this again.',
  )
  expect(states(id, newer)).toEqual(['discarded', 'pending'])
})

test.each<[ComposeState, string, string]>([
  ['queued', 'is being sent', 'is being sent'],
  ['sending', 'is being sent', 'is being sent'],
  ['send_unknown', 'may already have been sent', 'may already have been sent'],
  ['sent', 'was already sent', 'has been sent'],
])('nothing is undone on a draft whose copy is %s', (state, undo, undoWriting) => {
  const id = write('Ana?', { kind: 'nudge' })
  copy(id)
  sendCopy(id, state)
  const before = drafts.byId(id)
  const refusal = `This draft ${undo}, so it can't be undone.`
  expect(() => drafts.restoreUnsent(id, 'pending')).toThrow(refusal)
  expect(() => drafts.restore(id, 'Text', 'pending')).toThrow(refusal)
  expect(() => drafts.restoreState(id, 'pending')).toThrow(refusal)
  expect(() => drafts.remove(id)).toThrow(`This nudge ${undoWriting}, so writing it cannot be undone.`)
  expect(drafts.byId(id)).toEqual(before)
})

test('an undone reply leaves the composer, and the one it had replaced comes back', () => {
  const [first, second, third] = ['First', 'Second', 'Third'].map((text) => {
    const id = write(text)
    copy(id)
    return id
  })
  expect(copyStates(first, second, third)).toEqual(['discarded', 'discarded', 'editing'])

  expect(() => undoWriting(second, first)).toThrow('A newer reply on this thread is already waiting for you.')
  expect(states(first, second, third)).toEqual(['discarded', 'discarded', 'pending'])

  undoWriting(third, second)
  expect(states(first, second, third)).toEqual(['discarded', 'pending', undefined])
  expect(copyStates(first, second, third)).toEqual(['discarded', 'editing', 'discarded'])
})

test('undoing what an agent wrote leaves the words that the user put in its place', () => {
  const first = write('First')
  copy(first)
  const second = write('Second')
  copy(second)
  compose.save(second, 1, { bodyText: 'My own words' })
  undoWriting(second, first)
  expect(
    compose
      .liveForThread('t')
      .map(({ bodyText }) => bodyText)
      .sort(),
  ).toEqual(['First', 'My own words'])
})

test('a reply that was on its way out when a newer one replaced it stays gone', () => {
  const first = write('First')
  copy(first)
  sendCopy(first, 'send_unknown')
  const second = write('Second')
  undoWriting(second, first)
  expect(states(first, second)).toEqual(['discarded', undefined])

  compose.markSent(first, compose.mustById(first).sendAttemptId)
  expect(states(first)).toEqual(['sent'])
})

test("the agent's draft goes where its copy went, and a sent one stays sent", () => {
  const id = write('Text')
  copy(id)
  compose.discard(id)
  expect(states(id)).toEqual(['discarded'])

  const approved = write('Text')
  copy(approved)
  drafts.setState(approved, 'sent')
  compose.discard(approved)
  expect(states(approved)).toEqual(['sent'])
})

test('drafts on threads that are hidden or done are neither listed nor counted', () => {
  db.exec(`
    INSERT INTO thread (id, account_id, hidden_at, status, snoozed_until) VALUES
      ('hidden', 'a', '2020-07-01', 'active', NULL), ('done', 'a', NULL, 'completed', NULL),
      ('snoozed', 'a', NULL, 'active', '2099-01-01');
  `)
  const [, , snoozed] = ['hidden', 'done', 'snoozed'].map((threadId) => write('Text', { threadId }))
  drafts.approve(snoozed)
  write('Replaced')
  const reply = write('Text')
  const nudge = write('Ana?', { kind: 'nudge' })
  expect(drafts.live().map(({ id }) => id)).toEqual([nudge, reply, snoozed])
  expect(drafts.live(1).map(({ id }) => id)).toEqual([nudge])
  expect(drafts.counts()).toEqual({ pending: 2, editing: 0, approved: 1, discarded: 1, live: 3, replies: 2, nudges: 1 })
  expect(drafts.liveFor('hidden')).not.toBeNull()
})

test('a draft is stale when somebody wrote after it, until the user has looked at it again', () => {
  vi.useFakeTimers({ now: new Date('2026-07-01T10:00:00Z') })
  try {
    const id = write('Text')
    const receive = db.prepare(`
      INSERT INTO message (id, thread_id, account_id, is_from_me, deleted_at, received_at, ingested_at)
        VALUES (?, 't', 'a', ?, ?, '2026-07-01T11:00:00.000Z', '')
    `)
    receive.run('mine', 1, null)
    receive.run('deleted', 0, '2026-07-01T11:30:00.000Z')
    expect(drafts.live()).toMatchObject([{ stale: false }])
    receive.run('from Ana', 0, null)
    expect(drafts.live()).toMatchObject([{ stale: true }])
    vi.setSystemTime(new Date('2026-07-01T12:00:00Z'))
    drafts.edit(id, 'Better')
    expect(drafts.live()).toMatchObject([{ stale: false, edited: true }])
  } finally {
    vi.useRealTimers()
  }
})

test('mail that was on its way while the draft was written makes it stale, and old mail that is found later does not', () => {
  const arrive = db.prepare(`
    INSERT INTO message (id, thread_id, account_id, received_at, ingested_at) VALUES (@received, 't', 'a', @received, @arrived)
  `)
  arrive.run({ received: '2026-07-01T10:00:00.000Z', arrived: '2026-07-01T10:01:00.000Z' })
  vi.useFakeTimers({ now: new Date('2026-07-01T10:03:00Z') })
  write('Text')
  vi.useRealTimers()
  arrive.run({ received: '2026-06-01T10:00:00.000Z', arrived: '2026-07-01T10:04:00.000Z' })
  expect(drafts.live()).toMatchObject([{ stale: false }])
  arrive.run({ received: '2026-07-01T10:02:00.000Z', arrived: '2026-07-01T10:04:00.000Z' })
  expect(drafts.live()).toMatchObject([{ stale: true }])
})

test('a listed draft says how sure its author was, and damaged recipients cost the recipients only', () => {
  const journal = new Journal(db)
  const id = write('Text', { intent: 'Accept the offer' })
  const actionId = journal.record({
    agent: 'drafter',
    type: 'draft.write',
    targetKind: 'thread',
    targetId: 't',
    summary: 'Wrote a reply',
    confidence: 0.8,
    reversible: false,
  })
  drafts.setActionId(id, actionId)
  const listed = { id, threadSubject: 'Offer', to: [ana], intent: 'Accept the offer', actionId, confidence: 0.8 }
  expect(drafts.live()).toMatchObject([listed])
  expect(drafts.liveOnThread('t').map(toDraftItem)).toMatchObject([{ ...listed, threadSubject: null }])

  db.prepare('UPDATE draft SET to_json = ?').run('{"address":"ana@example.com"}')
  expect(drafts.live()).toMatchObject([{ id, to: [] }])
})

test('the Drafter gets the threads that want an answer, safety and urgency first', () => {
  const thread = db.prepare(
    'INSERT INTO thread (id, account_id, last_message_at, status, hidden_at) VALUES (?, ?, ?, ?, ?)',
  )
  const judge = db.prepare(`
    INSERT INTO classification (id, thread_id, category, urgency_score, safety, held, superseded_by, confidence, created_at)
      VALUES (@id, @id, @category, @urgency, @safety, @held, @superseded, 1, '')
  `)
  const add = (
    id: string,
    { status = 'active', hidden = null, received = '1', ...judgement }: Record<string, unknown> = {},
  ) => {
    thread.run(id, 'a', received, status, hidden)
    judge.run({ id, category: 'needs_reply', urgency: 50, safety: 0, held: 0, superseded: null, ...judgement })
  }
  add('usual')
  add('newer', { received: '2' })
  add('urgent', { urgency: 90, category: 'needs_decision' })
  add('safety', { urgency: 10, safety: 1 })
  add('hidden', { urgency: 5, hidden: '2020-07-01' })
  add('nudged', { urgency: 4 })
  write('Ana?', { threadId: 'nudged', kind: 'nudge' })
  add('read again', { urgency: 3 })
  drafts.markScanned('read again')
  drafts.clearScanned('read again')

  add('held', { held: 1 })
  add('waiting', { category: 'waiting' })
  add('judged before new mail', { superseded: 'judged before new mail' })
  add('done', { status: 'completed' })
  add('answered')
  write('Text', { threadId: 'answered' })
  add('read')
  drafts.markScanned('read')

  const queue = ['safety', 'urgent', 'newer', 'usual', 'hidden', 'nudged', 'read again']
  expect(drafts.pendingThreads().map(({ id }) => id)).toEqual(queue)
  expect(drafts.pendingThreads(2)).toHaveLength(2)
  expect(drafts.pendingCount()).toBe(queue.length)
})
