import { MemoryRepo } from '@tolvane/core/repos/agents/memory.ts'
import { TriageRepo } from '@tolvane/core/repos/agents/triage.ts'
import { MailRepo } from '@tolvane/core/repos/mail/mail.ts'
import { ApiAdapter } from '@tolvane/providers/api-adapter.ts'
import { FakeAnthropic } from '@tolvane/testkit/models/fake-anthropic.ts'
import { expect, test } from 'vitest'
import { AgentMailbox } from '../testing/agent-mailbox.ts'
import { readJudgement } from './judgement.ts'
import { Reviewer, type ReviewerOptions } from './reviewer.ts'

function reviewing(options: Partial<ReviewerOptions> = {}) {
  const mailbox = new AgentMailbox()
  const { db, journal } = mailbox
  const model = new FakeAnthropic()
  const provider = new ApiAdapter({ client: model.client })
  const reviewer = new Reviewer({ db, journal, provider, ...options })
  const judgements = (threadId: string) =>
    db
      .prepare('SELECT category FROM classification WHERE thread_id = ? AND superseded_by IS NULL')
      .pluck()
      .all(threadId)
  const waiting = () => new MailRepo(db).unclassifiedThreads().map(({ id }) => id)
  return { mailbox, db, journal, model, reviewer, judgements, waiting, triage: new TriageRepo(db) }
}

const RATES = {
  category: 'needs_decision',
  urgency_score: 95,
  confidence: 0.7,
  reasoning: 'The objection window closes on 9 March.',
  reply_by: '2026-03-09',
  safety: false,
  matched_notification_rule_ids: ['r-2', 'r-2', 'r-9'],
}

test('new mail is judged in one call, and what the model is unsure of is left to the user', async () => {
  const notificationRules = [
    { id: 'r-1', text: 'Anything about ladders' },
    { id: 'r-2', text: 'Price rises' },
  ]
  const now = () => new Date(2026, 2, 2, 23, 30)
  const { mailbox, db, model, reviewer, triage, waiting } = reviewing({ notificationRules, now })
  const rates = mailbox.receive('Rates rise in April', { from: { name: 'Ana Keller' } })
  const odd = mailbox.receive('')
  mailbox.receive('My own words', { isFromMe: true })
  new MemoryRepo(db).addRule('Rates are never accepted in silence.')
  model.know('Rates rise', RATES)
  model.know('(no subject)', { ...RATES, confidence: 0.69, safety: true, reply_by: '' })

  const result = await reviewer.run()
  expect(result).toMatchObject({ reviewed: 2, held: 1, failed: 0, attempted: 2, failures: [] })
  expect(result.threads.find(({ threadId }) => threadId === rates)).toMatchObject({
    subject: 'Rates rise in April',
    held: false,
    urgencyScore: 95,
    latestInboundSender: 'Ana Keller',
    matchedNotificationRuleIds: ['r-2'],
  })
  expect(triage.current(rates)).toMatchObject({ category: 'needs_decision', held: 0, deadline_at: '2026-03-09' })
  expect(triage.current(odd)).toMatchObject({ held: 1, safety: 1, deadline_at: null })
  expect(db.prepare('SELECT tracked, status FROM thread WHERE id = ?').get(odd)).toEqual({
    tracked: 0,
    status: 'active',
  })
  expect(mailbox.summaries().sort()).toEqual([
    'Held "(no subject)" — could not classify confidently',
    'Scored "Rates rise in April" 95, marked needs decision',
  ])
  expect(waiting()).toEqual([])

  const [{ system, messages, max_tokens }, ...others] = model.requests
  expect(others).toEqual([])
  expect(max_tokens).toBe(400 + 2 * 320)
  expect(messages[0].content).toMatch(/^Today is Mon Mar 02 2026 \(2026-03-02\)\.\n\n2 threads to judge/)
  expect(system).toContain('- Rates are never accepted in silence.')
  expect(system).toContain('- [r-2] Price rises')
})

test.each([
  ['the newest first', [1, 0]],
  ['the oldest first', [0, 1]],
])('judgements that are undone, %s, leave the thread to be judged again', async (_, order) => {
  const { mailbox, model, reviewer, journal, judgements, waiting } = reviewing()
  const threadId = mailbox.receive('Rates')
  model.know('Rates', RATES)
  await reviewer.run()
  mailbox.receive('Rates')
  await reviewer.run()
  expect(judgements(threadId)).toEqual(['needs_decision'])

  const actions = journal.recent().reverse()
  for (const place of order) {
    await journal.undo(actions[place].id)
    expect(judgements(threadId).length).toBeLessThanOrEqual(1)
  }
  expect(judgements(threadId)).toEqual([])
  expect(waiting()).toEqual([threadId])
})

test('mail that comes while the model thinks makes its judgement worthless', async () => {
  const { mailbox, model, reviewer, judgements, waiting } = reviewing()
  const rates = mailbox.receive('Rates')
  const lease = mailbox.receive('Lease')
  const reply = { meanwhile: () => void mailbox.receive('Rates') }
  model.next(reply)
  expect(await reviewer.run()).toMatchObject({ reviewed: 1, failed: 1, failures: [{ targetIds: [rates] }] })
  expect([judgements(rates).length, judgements(lease).length]).toEqual([0, 1])
  expect(waiting()).toEqual([rates])

  model.next(reply)
  await expect(reviewer.reviewThread(rates)).rejects.toThrow('Mail changed on thread')
  expect(mailbox.summaries()).toHaveLength(1)
})

test('a thread that the user closes while the model thinks stays closed', async () => {
  const { mailbox, model, reviewer, judgements, triage } = reviewing()
  const rates = mailbox.receive('Rates')
  model.know('Rates', RATES)
  model.next({ meanwhile: () => void triage.complete(rates) })
  expect(await reviewer.run()).toMatchObject({ reviewed: 1, failed: 0 })
  expect(judgements(rates)).toEqual(['needs_decision'])
  expect(triage.counts().all).toBe(0)
})

test('of the threads that are named, those are judged that wait for it, each once', async () => {
  const { mailbox, reviewer } = reviewing()
  const [done, first, second] = ['Done', 'First', 'Second'].map((subject) => mailbox.receive(subject))
  await reviewer.reviewThread(done)
  const { threads } = await reviewer.runThreads([second, done, first, second, 'gone'])
  expect(threads.map(({ threadId }) => threadId)).toEqual([second, first])
  await expect(reviewer.reviewThread('gone')).rejects.toThrow('Thread gone has no live messages to review.')
})

test.each([
  [
    { urgency_score: 100.4, confidence: 1.7 },
    { urgency_score: 100, confidence: 1 },
  ],
  [{ urgency_score: -3 }, { urgency_score: 0 }],
  [{ urgency_score: 54.5 }, { urgency_score: 55 }],
  [{ safety: 'true' }, { safety: false }],
  [{ reply_by: 'next Friday' }, { reply_by: 'next Friday' }],
  [{ category: 'Needs reply' }, { category: 'needs_reply' }],
  [
    { matched_notification_rule_ids: null, reasoning: null },
    { matched_notification_rule_ids: [], reasoning: '' },
  ],
])('a judgement with %j reads as %j', (answer, judgement) => {
  expect(readJudgement({ ...RATES, ...answer }, [])).toMatchObject(judgement)
})

test.each([{ category: 'urgent' }, { category: 'toString' }, { urgency_score: '95' }, { confidence: null }])(
  'a judgement with %j is of no use',
  (answer) => {
    expect(() => readJudgement({ ...RATES, ...answer }, [])).toThrow('Reviewer returned an unusable classification.')
  },
)
