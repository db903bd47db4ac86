/*
 * Runs a Learner on a mailbox filled with numbered letters, against a provider that the test
 * drives by hand. One kind of provider takes single calls, the other takes batches, and both hold
 * their answers back until the test lets them go. That is how a cancel, a restart or a second
 * start can be placed exactly while a call is out. What counts afterwards is the stored state, the
 * requests made and the statements in memory.
 */
import { Journal } from '@tolvane/core/journal.ts'
import { MemoryRepo } from '@tolvane/core/repos/agents/memory.ts'
import { DEFAULT_PROFILE } from '@tolvane/core/repos/settings/profile.ts'
import type { BatchRequest, CompletionRequest, ProviderAdapter } from '@tolvane/providers/provider.ts'
import { LimitExhaustedError, ProviderError } from '@tolvane/providers/provider-errors.ts'
import { emptyMailbox, receive } from '@tolvane/testkit/mail/received-mail.ts'
import { expect, test } from 'vitest'
import { STATE_KEY } from './learn-state.ts'
import { Learner } from './learner.ts'

const found = (statement: string) => ({
  entries: [{ statement, category: 'preference', confidence: 'low', evidence: 'Rates' }],
})

/** A store with so much sent mail. */
function sentBox(count: number) {
  const db = emptyMailbox()
  for (let index = 0; index < count; index++) {
    // Each letter comes a minute after the one before, so the highest number is the newest: of 25,
    // Letter 24 is read first.
    const receivedAt = new Date(Date.UTC(2026, 0, 1, 0, index)).toISOString()
    receive(db, { threadId: `t-${index}`, isFromMe: true, bodyText: `Letter ${index}`, receivedAt })
  }
  return { db, journal: new Journal(db), statements: () => new MemoryRepo(db).liveStatements() }
}

/** A route without batches. Each call waits until the test answers it. */
function walking(count: number) {
  const box = sentBox(count)
  const calls: { request: CompletionRequest; answer: (value: unknown) => void; fail: (error: Error) => void }[] = []
  const provider = {
    complete: (request: CompletionRequest) =>
      new Promise((resolve, fail) => {
        // Keeps the means to settle the promise instead of settling it, so calls lists the
        // requests in order and its length shows how many went out.
        calls.push({ request, answer: (value) => resolve({ value }), fail })
      }),
  } as unknown as ProviderAdapter
  // A second Learner built on the same store stands for a restart: it shares the database, but
  // nothing the first one held in memory.
  const build = () =>
    new Learner({ ...box, provider, profile: () => DEFAULT_PROFILE, now: () => new Date('2026-03-02T09:00:00Z') })
  // setImmediate fires after the pending promise callbacks have run, so by then the walk has saved
  // its chunk and made its next call.
  const settled = () => new Promise((resolve) => setImmediate(resolve))
  return { ...box, calls, learner: build(), build, settled }
}

test('sent mail is read twelve at a time, the newest first, and only as much as was there', async () => {
  const { learner, calls, settled, statements, db } = walking(25)
  // Twenty letters make one chunk of 12 and one of 8, hence two requests. The five oldest of the
  // 25 stay unread.
  expect(await learner.start(20)).toMatchObject({ phase: 'processing', total: 20, requests: 2 })
  expect(calls[0].request.messages[0].content).toMatch(
    /^--- Sent message 1 ---\nDate: .*\nTo: \(unknown\)\n.*\nLetter 24\n/,
  )
  calls[0].answer(found('You answer within a day.'))
  await settled()
  expect(calls[1].request.messages[0].content.match(/Letter \d+/g)).toHaveLength(8)
  // Three entries come back but one is added: the first repeats a known statement apart from case
  // and full stop, and "odd" is not an entry at all. With the one from the first call that makes
  // 2.
  calls[1].answer({
    entries: [...found('you answer within a day').entries, 'odd', ...found('返事は短く、丁寧に書きます。').entries],
  })
  await settled()
  expect(learner.state()).toMatchObject({
    phase: 'done',
    messagesRead: 20,
    entriesFound: 2,
    succeeded: 2,
    costCents: null,
  })
  expect(statements()).toEqual(['You answer within a day.', '返事は短く、丁寧に書きます。'])
  expect(db.prepare('SELECT count(*) FROM memory WHERE confirmed = 1').pluck().get()).toBe(0)
})

test.each([
  ['spent usage', new LimitExhaustedError('codex-cli', 'limit')],
  ['a route that is signed out', new ProviderError('codex-cli', 'Sign in to Codex again.', { transient: false })],
])('%s pauses the run where it is, also through a restart', async (_, error) => {
  const { learner, build, calls, settled } = walking(30)
  await learner.start()
  calls[0].answer({ entries: [] })
  await settled()
  // The first chunk has moved the cursor to 12. A failure that concerns the whole route leaves it
  // there, so these letters are not skipped.
  calls[1].fail(error)
  await settled()
  expect(learner.state()).toMatchObject({ phase: 'paused', cursor: 12, error: error.message })
  const restarted = build()
  expect(await restarted.poll()).toMatchObject({ phase: 'paused' })
  // Letters 29 to 18 are behind the cursor, so the run goes on with 17. The call is out before
  // resume returns, which is why nothing is awaited here.
  restarted.resume()
  expect(calls[2].request.messages[0].content).toContain('Letter 17\n')
})

test('one chunk that fails by itself is left out', async () => {
  const { learner, calls, settled } = walking(13)
  await learner.start()
  // A plain Error says nothing about the route, so the walk counts the chunk as errored, moves 12
  // letters on and still asks about the last one. The empty object that answers it counts as a
  // success without findings.
  calls[0].fail(new Error('A broken answer'))
  await settled()
  calls[1].answer({})
  await settled()
  expect(learner.state()).toMatchObject({ phase: 'done', errored: 1, succeeded: 1, cursor: 13 })
})

test('a cancel holds though a call is out, and a new run begins at its own start', async () => {
  const { learner, calls, settled, statements } = walking(30)
  await learner.start()
  await learner.cancel()
  await learner.start()
  // This call was made for the cancelled run. What it found is kept all the same, since the walk
  // stores findings before it looks at the state again. The second call goes out once this one is
  // answered.
  calls[0].answer(found('You name the next step.'))
  await settled()
  expect(learner.state()).toMatchObject({ phase: 'processing' })
  expect(statements()).toEqual(['You name the next step.'])
  expect(calls).toHaveLength(2)
})

/** A route with batches, which does nothing before the test lets it. */
function batching(count: number) {
  const box = sentBox(count)
  const batches: (readonly BatchRequest[])[] = []
  const cancelled: string[] = []
  const turns: (() => void)[] = []
  // Parks the caller until through releases it, so a test can act between a request and its
  // answer.
  const turn = () => new Promise<void>((go) => turns.push(go))
  const service = { ended: false, fault: null as Error | null }
  const provider = {
    model: 'claude-sonnet-5',
    async submitBatch(requests: readonly BatchRequest[]) {
      // push gives the new length, so the first batch is batch-1.
      const batchId = `batch-${batches.push(requests)}`
      await turn()
      return { batchId }
    },
    async batchStatus() {
      await turn()
      if (service.fault) throw service.fault
      return { ended: service.ended, processing: 1, succeeded: 2, errored: 0 }
    },
    async batchResults() {
      await turn()
      // The expired result reports usage as well and is part of the cost. Two results at half
      // price cost as much as one at full price, which gives the 300 cents expected below.
      const usage = { inputTokens: 1_000_000, outputTokens: 0, cacheReadTokens: 0, cacheWriteTokens: 0 }
      return [
        { value: found('You keep it short.'), usage },
        { error: 'expired', usage },
      ]
    },
    cancelBatch: async (id: string) => void cancelled.push(id),
  } as unknown as ProviderAdapter
  const learner = new Learner({ ...box, provider, profile: () => DEFAULT_PROFILE })
  /** Lets everything that waits for the service go on, until the call is through. */
  const through = async <Result>(call: Promise<Result>): Promise<Result> => {
    let isOver = false
    const end = () => {
      isOver = true
    }
    call.then(end, end)
    // One poll may wait twice, for the status and then for the results, so this goes round until
    // the call has settled. splice empties the queue first, and a turn added meanwhile waits for
    // the next round. A rejection ends the loop too and reaches the test through the returned
    // call.
    while (!isOver) {
      for (const go of turns.splice(0)) go()
      await new Promise((resolve) => setImmediate(resolve))
    }
    return call
  }
  return { ...box, learner, service, batches, cancelled, through }
}

test('two quick starts pay for one batch, and its results are taken in once', async () => {
  const { learner, service, batches, through, statements } = batching(25)
  // Both starts share one submission. The 25 letters make chunks of 12, 12 and 1, hence three
  // requests in a single batch.
  const starts = await through(Promise.all([learner.start(), learner.start()]))
  expect(starts[1]).toEqual(starts[0])
  expect(batches.map((requests) => requests.map(({ customId }) => customId))).toEqual([
    ['learn-0', 'learn-1', 'learn-2'],
  ])
  expect(await through(learner.poll())).toMatchObject({ phase: 'processing', processing: 1 })
  // A transient fault leaves the stored state as it was, so the batch is still there for the next
  // poll.
  service.fault = new ProviderError('anthropic-api', 'Overloaded.', { transient: true })
  expect(await through(learner.poll())).toMatchObject({ phase: 'processing' })
  Object.assign(service, { fault: null, ended: true })
  await through(Promise.all([learner.poll(), learner.poll()]))
  expect(learner.state()).toMatchObject({ phase: 'done', entriesFound: 1, costCents: 300, processing: 0 })
  expect(statements()).toEqual(['You keep it short.'])
})

test('a cancel is not undone by what was on its way', async () => {
  const { learner, service, through, cancelled, statements } = batching(3)
  const starting = learner.start()
  // The provider has not given an id yet, so there is nothing to cancel there at this point. Once
  // batch-1 arrives, the submission cancels it and saves nothing.
  await learner.cancel()
  await through(starting)
  expect(learner.state()).toEqual({ phase: 'idle' })
  await through(learner.start())
  service.ended = true
  const polling = learner.poll()
  // Here the poll is already out. When it goes on, the stored state is no longer about batch-2, so
  // it writes nothing and takes no results in.
  await learner.cancel()
  await through(polling)
  expect(learner.state()).toEqual({ phase: 'idle' })
  expect(cancelled).toEqual(['batch-1', 'batch-2'])
  expect(statements()).toEqual([])
})

test('without sent mail it says what to do, and a damaged state reads as none', async () => {
  const { learner, db } = walking(0)
  expect(await learner.start()).toMatchObject({
    phase: 'failed',
    error: expect.stringMatching(/^No sent mail has synced/),
  })
  // The failed start has already stored a state, so there is a row to damage. A lone brace is not
  // valid JSON, and reading it falls back to idle.
  db.prepare('UPDATE setting SET value = ? WHERE key = ?').run('{', STATE_KEY)
  expect(learner.state()).toEqual({ phase: 'idle' })
  expect(learner.available()).toEqual({ messages: 0 })
})
