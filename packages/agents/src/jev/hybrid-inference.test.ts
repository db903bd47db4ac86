/*
 * Runs the Reviewer and the Sorter against a fake classification service and a fake model, and
 * checks what ends up in the database, the journal and the counters. Each test first teaches the
 * two fakes their answers by subject, or makes one of them refuse, and then starts a pass. The
 * service is asked first; the model gets what is left over, in a single call. The requests that
 * the fakes have kept show who was asked what.
 */
import { TriageRepo } from '@tolvane/core/repos/agents/triage.ts'
import { MailRepo } from '@tolvane/core/repos/mail/mail.ts'
import { ApiAdapter } from '@tolvane/providers/api-adapter.ts'
import { JevClient } from '@tolvane/providers/jev-client.ts'
import { FakeAnthropic } from '@tolvane/testkit/models/fake-anthropic.ts'
import { FakeJev } from '@tolvane/testkit/models/fake-jev.ts'
import { expect, onTestFinished, test } from 'vitest'
import { Reviewer } from '../reviewer/reviewer.ts'
import { ProviderReviewerInference } from '../reviewer/reviewer-inference.ts'
import { Sorter } from '../sorter/sorter.ts'
import { ProviderSorterInference } from '../sorter/sorter-inference.ts'
import { AgentMailbox } from '../testing/agent-mailbox.ts'
import { JevReviewerInference } from './jev-reviewer.ts'
import { JevSorterInference } from './jev-sorter.ts'

/** The Reviewer and the Sorter with the service beside them. */
async function assisted() {
  // Stopping is registered right after the start, so that the fake also goes away when a later
  // step or the test itself fails.
  const jev = await FakeJev.start()
  onTestFinished(() => jev.stop())
  const client = new JevClient({ key: () => 'key', address: jev.address })
  const model = new FakeAnthropic()
  const provider = new ApiAdapter({ client: model.client })
  const mailbox = new AgentMailbox()
  const { db, journal } = mailbox
  // The fallback uses the same provider as the agent, so `model.requests` holds whatever the
  // service didn't settle alone.
  const review = new JevReviewerInference(client, new ProviderReviewerInference(provider))
  const sort = new JevSorterInference(client, new ProviderSorterInference(provider))
  const notificationRules = [{ id: 'r-1', text: 'Price rises' }]
  return {
    jev,
    model,
    mailbox,
    review,
    sort,
    reviewer: new Reviewer({ db, journal, provider, inference: review, notificationRules }),
    sorter: new Sorter({ db, journal, provider, inference: sort }),
    current: (threadId: string) => new TriageRepo(db).current(threadId),
    /** How the thread was decided, as the journal keeps it. */
    inferenceOf: (threadId: string) => {
      // With no entry for the thread this gives undefined, and the test fails on its expectation
      // instead of on parsing.
      const action = journal.recent().find(({ target_id }) => target_id === threadId)
      return JSON.parse(action?.payload ?? '{}').inference
    },
  }
}

/**
 * Both lie well outside the doubtful range, which is above 0.1 and below 0.9.
 */
const NO = 0.03
const YES = 0.97
/** Levels of the urgency scale. */
const BULK = '0'
const MONEY = '7'

/**
 * Settled by the service alone, without a call to the model.
 */
const NEWS = { category: 'untracked', urgency: BULK, safety: NO, deadline: NO, notification_0: NO }
/**
 * Decided by the service, but the model still has to explain it. `notification_0` answers for the
 * first rule in the list, here r-1.
 */
const RATES = { category: 'needs_decision', urgency: MONEY, safety: NO, deadline: YES, notification_0: YES }

test('the service decides what it is sure of, and the model explains that or decides the rest, in one call', async () => {
  const { jev, model, mailbox, reviewer, review, current, inferenceOf } = await assisted()
  const [news, rates, lease] = ['Newsletter', 'Rates', 'Lease'].map((subject) => mailbox.receive(subject))
  jev.know('Newsletter', NEWS)
  jev.know('Rates', RATES)
  // A safety of 0.5 is neither yes nor no, so this one doubtful answer hands the whole thread to
  // the model.
  jev.know('Lease', { ...NEWS, safety: 0.5 })
  // Category and urgency contradict the service on purpose. Only the reasoning and the deadline
  // may be taken over from an explanation, so neither `fyi` nor 1 may show up below.
  model.know('Rates', { category: 'fyi', urgency_score: 1, reasoning: 'The window closes.', reply_by: '2026-03-09' })
  model.know('Lease', { category: 'needs_reply', urgency_score: 30, confidence: 0.8 })

  const result = await reviewer.run()
  expect(result).toMatchObject({ reviewed: 3, failed: 0, costCents: null })
  expect(current(news)).toMatchObject({ category: 'untracked', reasoning: expect.stringMatching(/^Bulk or automated/) })
  expect(current(rates)).toMatchObject({
    category: 'needs_decision',
    urgency_score: 92, // a little of the service's certainty lies on each lower level
    reasoning: 'The window closes.',
    deadline_at: '2026-03-09',
  })
  expect(current(lease)).toMatchObject({ category: 'needs_reply', urgency_score: 30 })
  expect(result.threads.find(({ threadId }) => threadId === rates)?.matchedNotificationRuleIds).toEqual(['r-1'])
  // One thread to explain and one to decide, yet a single call: both go to the model together.
  expect(review.counters).toEqual({ fast: 1, enrichment: 1, fallback: 1, cliCalls: 1 })

  // An explained thread keeps the service as its decider and names the model beside it. A thread
  // that fell back names the model as decider, and the reason.
  expect(inferenceOf(news)).toMatchObject({ decisionProvider: 'jev', model: 'jev-1.13.0' })
  expect(inferenceOf(rates)).toMatchObject({ decisionProvider: 'jev', enrichmentProvider: 'anthropic-api' })
  expect(inferenceOf(lease)).toMatchObject({ decisionProvider: 'anthropic-api', fallbackReason: 'uncertain' })
  const [{ system, messages }, ...others] = model.requests
  expect(others).toEqual([])
  expect(messages[0].content).not.toContain('Newsletter')
  // The prompt ends with one entry for each thread of the call: the decision to explain, or null
  // where the model decides itself. Either order will do, as the test doesn't depend on how the
  // queue is sorted.
  expect(system).toMatch(
    /authoritative.*\n\[(null,\{"category":"needs_decision".*\}|\{"category":"needs_decision".*\},null)\]$/,
  )
  expect(jev.requests[0].questions.notification_0.instructions).toMatch(
    /Evaluate only the correspondence.*Price rises$/,
  )
})

test('when the model fails, what the service decided alone is kept and the rest stays queued', async () => {
  const { jev, model, mailbox, reviewer, review } = await assisted()
  for (const subject of ['News one', 'News two', 'Rates', 'Lease', 'Freight']) mailbox.receive(subject)
  jev.know('News', NEWS)
  for (const subject of ['Rates', 'Lease', 'Freight']) jev.know(subject, RATES)
  model.next({ refuses: 401, message: 'No such key.' })
  // The three threads share the refused call, so they fail as one failure with three attempts. The
  // service's decisions about them are dropped, since they would lack their reasoning.
  expect(await reviewer.run()).toMatchObject({ reviewed: 2, failed: 3, attempted: 5, failures: [{ attempted: 3 }] })
  // Ways are counted before the model is called, so the three count as enrichment although it
  // failed.
  expect(review.counters).toEqual({ fast: 2, enrichment: 3, fallback: 0, cliCalls: 1 })
})

test('without the service, mail is judged as if it had never been there', async () => {
  const { jev, mailbox, reviewer, inferenceOf, current } = await assisted()
  // The client still sends the old key, so the service refuses it. That error is caught for each
  // thread and becomes a fallback, and the pass goes on.
  jev.key = 'another key'
  const threadId = mailbox.receive('Rates')
  await reviewer.run()
  expect(current(threadId)).not.toBeNull()
  expect(inferenceOf(threadId)).toMatchObject({ fallbackReason: 'jev_unavailable' })
})

// Undefined means that the thread wasn't judged at all, null that it was judged without a
// deadline. `2026-03-09 12:00` is turned down because a day may be followed only by a T or by
// nothing. Blank reasoning is turned down even when the deadline is fine.
test.each([
  [{ reasoning: 'Closes.', reply_by: '2026-03-09T12:00:00Z' }, '2026-03-09T12:00:00Z'],
  [{ reasoning: 'Closes.', reply_by: '' }, null],
  [{ reasoning: 'Closes.', reply_by: '2026-03-09 12:00' }, undefined],
  [{ reasoning: 'Closes.', reply_by: 'next Friday' }, undefined],
  [{ reasoning: ' ', reply_by: null }, undefined],
])('an explanation of %j gives the deadline %s', async (explanation, deadline) => {
  const { jev, model, mailbox, reviewer, current } = await assisted()
  const threadId = mailbox.receive('Rates')
  jev.know('Rates', RATES)
  model.know('Rates', explanation)
  await reviewer.run()
  expect(current(threadId)?.deadline_at).toBe(deadline)
})

test('mail is filed under the labels that the service chose, and the model names new ones', async () => {
  const { jev, model, mailbox, sorter, sort, inferenceOf } = await assisted()
  const { db } = mailbox
  const mail = new MailRepo(db)
  // Labels are known from mail already filed. This thread makes North Yard the first branch, which
  // the service then calls `label_0`.
  mail.setRoute(mailbox.receive('Earlier'), { branch: 'North Yard', vendor: 'Kestrel' })
  const [filed, none, unknown] = ['Filed', 'Nothing', 'New place'].map((subject) => mailbox.receive(subject))
  jev.know('Filed', { branch: 'label_0', vendor: 'none' })
  jev.know('Nothing', { branch: 'none', vendor: 'none' })
  jev.know('New place', { branch: 'unknown', vendor: 'none' })
  model.know('New place', { branch: 'South Yard', vendor: null })
  // `none` is an answer too: that thread is settled without a label, so three are scanned but two
  // routed.
  expect(await sorter.runThreads([filed, none, unknown])).toMatchObject({ scanned: 3, routed: 2 })
  const labels = db.prepare('SELECT branch, vendor FROM thread WHERE id = ?').raw()
  expect([filed, none, unknown].map((id) => labels.get(id))).toEqual([
    ['North Yard', null],
    [null, null],
    ['South Yard', null],
  ])
  expect(inferenceOf(unknown)).toMatchObject({ fallbackReason: 'new_label' })
  expect(sort.counters).toEqual({ fast: 2, enrichment: 0, fallback: 1, cliCalls: 1 })
})

test('more labels than the service can choose from are left to the model', async () => {
  const { jev, mailbox, sorter, sort } = await assisted()
  const [first, second] = ['First', 'Second'].map((subject) => mailbox.receive(subject))
  // Each thread brings another vendor, which makes the list of labels too long. These threads
  // aren't sorted themselves, as the run names only the first two.
  for (let index = 0; index < 254; index++) {
    new MailRepo(mailbox.db).setRoute(mailbox.receive(`Thread ${index}`), { vendor: `Vendor ${index}` })
  }
  await sorter.runThreads([first, second])
  // The service isn't asked even once, yet both threads count as fallback and share one call.
  expect(jev.requests).toEqual([])
  expect(sort.counters).toEqual({ fast: 0, enrichment: 0, fallback: 2, cliCalls: 1 })
})
