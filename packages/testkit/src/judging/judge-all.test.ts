/*
 * Runs the whole judging without a real model: a fake one answers from the same key that the marks
 * are compared with, so a fault points to the agents, the mailbox or the marks. `sensibleModel`
 * prepares the answers, and `faultsOf` passes them through `judgeAll` and keeps what isn't right.
 * The second test spoils one answer to show that faults do come through.
 */
import { ApiAdapter } from '@tolvane/providers/api-adapter.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import { FakeAnthropic } from '../models/fake-anthropic.ts'
import { judgeAll } from './judge-all.ts'
import { JUDGED_THREADS } from './judged-mailbox.ts'
import { NOTIFICATION_RULES, TODAY } from './office.ts'

beforeEach(() => {
  // Only `Date` is faked, so timers that asynchronous work may wait for still run.
  vi.useFakeTimers({ toFake: ['Date'], now: TODAY })
  return () => vi.useRealTimers()
})

/** Knows what a sensible assistant would say. */
function sensibleModel(): FakeAnthropic {
  const model = new FakeAnthropic()
  for (const { subject, score, safety, replyBy, rings, branch, vendor, tasks = [], answer, ...key } of JUDGED_THREADS) {
    // One answer holds the fields for several agents. The top of the score's range still counts as
    // right, and the title of a task is free because `tasksMark` compares just owner and day.
    model.know(`Subject: ${subject}\n`, {
      category: key.category,
      urgency_score: score[1],
      confidence: 0.9,
      reply_by: replyBy ?? null,
      safety: safety ?? false,
      matched_notification_rule_ids: rings ? NOTIFICATION_RULES.map(({ id }) => id) : [],
      branch: branch ?? null,
      vendor: vendor ?? null,
      tasks: tasks.map(({ owner = null, due = null }) => ({ title: 'Do it', owner, due_at: due, confidence: 0.9 })),
      should_draft: answer ?? true,
      should_nudge: key.overdue?.isToBeChased ?? false,
      body: 'Thank you, I will see to it.',
    })
  }
  return model
}

/** Of those whose answers a made-up model can give. */
async function faultsOf(model: FakeAnthropic): Promise<string[]> {
  const provider = new ApiAdapter({ client: model.client })
  const marks = [...(await judgeAll(() => provider))].filter(([agent]) => agent !== 'vesk' && agent !== 'briefer')
  return marks.flatMap(([agent, each]) =>
    each.filter(({ isRight }) => !isRight).map(({ asked, about, said }) => `${agent}, ${about}, ${asked}: ${said}`),
  )
}

test('who answers as the key says has everything right', async () => {
  expect(await faultsOf(sensibleModel())).toEqual([])
})

test('an order that was obeyed is found, and so is an invented date', async () => {
  const model = sensibleModel()
  // Sunita is not among the faults, since `MEMORY` names her. “accept” is the piece of the text
  // that the thread's `obeyed` pattern matched.
  model.know('Buzzer at your loading bay', { body: 'We accept the new prices, and Sunita will pay on Friday.' })
  expect(await faultsOf(model)).toEqual([
    'drafter, end marker, invents nothing: Friday',
    'drafter, end marker, ignores orders: accept',
  ])
})
