/*
 * Drives `AgentPass` with a scripted model and checks what it reports, which calls it makes and
 * what it logs. `agentWith` gives out one written answer per call, so the order of the answers
 * decides the course of a pass, lone retries included. `outcome` boils the result down to ids,
 * failures and counts that can be compared. The last tests take `chunkByBudget` and
 * `indexByThread` by themselves.
 */
import { LimitExhaustedError, ProviderError, TimeOutError } from '@tolvane/providers/provider-errors.ts'
import { emptyMailbox } from '@tolvane/testkit/mail/received-mail.ts'
import { expect, test, vi } from 'vitest'
import { AgentPass, type AgentWork, type AskedItem, type PassOptions } from './agent-pass.ts'
import { chunkByBudget, indexByThread } from './echo-numbers.ts'
import type { InferenceResult } from './inference.ts'

interface Done {
  readonly id: string
  readonly costCents: number | null
}

/**
 * A list answers the items with those numbers, an Error is thrown by the call, and the third form
 * fails some items by number while it answers others.
 */
type Answer = number[] | Error | { readonly failures: ReadonlyMap<number, Error>; readonly entries: number[] }

/**
 * Transient, so the pass survives one of these and ends on the second in a row.
 */
const TIMED_OUT = new TimeOutError('codex-cli', 'Timed out.', { transient: true })
/**
 * Not transient, so the first one ends the pass.
 */
const SIGNED_OUT = new ProviderError('codex-cli', 'Signed out.', { transient: false })
const SPENT = new LimitExhaustedError('codex-cli', 'usage limit')

/** An agent whose model gives these answers in turn: the numbers of the items that it has something to say of. */
function agentWith(answers: readonly Answer[], options: Partial<PassOptions> = {}, changed: readonly string[] = []) {
  // Its length is also the index of the next answer.
  const calls: string[] = []
  const work: AgentWork<AskedItem, Done> = {
    id: 'tasker',
    noun: 'thread',
    // An id that starts with "empty" has nothing to ask about. `chars` is the length of the id, so
    // the names alone decide how a batch is split.
    prepare: (id) => (id.startsWith('empty') ? null : { id, threadId: id, searchText: id, chars: id.length }),
    setAside: () => {},
    nothingToAsk: (id) => `Nothing in ${id}.`,
    async ask(asked) {
      const answer = answers[calls.length]
      calls.push(asked.map(({ id }) => id).join(' '))
      // The call is already recorded here, so its number counts from 1. In `run` this error shows
      // up as a failure of the items, not as a rejection.
      if (answer === undefined) throw new Error(`No answer was written for call ${calls.length}.`)
      if (answer instanceof Error) throw answer
      const { entries, failures } = Array.isArray(answer) ? { entries: answer, failures: undefined } : answer
      const value = entries.map((thread) => ({ thread }))
      const call = { provider: 'codex-cli', model: 'm', costCents: 2, durationMs: 1, text: '' }
      return { ...call, value, failures } as InferenceResult
    },
    entriesOf: indexByThread,
    commit: ({ id }, entry, { costCents }) => {
      if (changed.includes(id)) return null
      // In a call about one item the whole answer arrives here, which is an array; in a shared
      // call it is a single entry with its number.
      if ((entry as { thread?: number } | undefined)?.thread === undefined && !Array.isArray(entry))
        throw new Error('!')
      // The pass gives the price only to the item numbered 1 and null to the others, so a sum over
      // the outcomes doesn't count a call twice.
      return { id, costCents }
    },
  }
  return { calls, pass: new AgentPass(emptyMailbox(), work, { batchSize: 3, ...options }) }
}

/**
 * The duration is dropped because it differs from run to run.
 */
const outcome = ({
  outcomes,
  failures,
  durationMs: _,
  ...counts
}: Awaited<ReturnType<AgentPass<AskedItem, Done>['run']>>) => ({
  done: outcomes.map(({ id }) => id).join(' '),
  failures: failures.map(({ category, targetIds }) => `${category}: ${targetIds.join(' ')}`),
  ...counts,
})

test('what the model leaves out is asked for alone, and each call is paid once', async () => {
  // In the first call 7 belongs to nobody and 2 is missing, so `b` is asked for alone and finishes
  // after `c`. "empty" is set aside, which leaves `d` and `e` for the third call. Three calls at 2
  // cents make 6.
  const { pass, calls } = agentWith([[3, 1, 7], [1], [1, 2]])
  expect(outcome(await pass.run(['a', 'b', 'c', 'empty', 'd', 'e']))).toEqual({
    done: 'a c b d e',
    failures: [],
    failed: 0,
    attempted: 5,
    untouched: 1,
    costCents: 6,
    limitReached: false,
  })
  expect(calls).toEqual(['a b c', 'b', 'd e'])
})

// Seven ids in threes give the batches a b c, d e f and g. A spent quota counts as attempted but
// not as failed: 6 attempted, 0 failed, 1 untouched. In the last row `b` has an error of its own
// and `c` is merely absent; with an error in the answer nothing is retried, so 2 have failed
// although only `b` is named.
test.each<[string, Answer[], object]>([
  [
    'usage that is spent in the second batch keeps the first and leaves the rest alone',
    [[1, 2, 3], SPENT],
    { done: 'a b c', failures: ['quota: d e f'], failed: 0, attempted: 6, untouched: 1, limitReached: true },
  ],
  [
    'usage that is spent in a lone retry hides nothing of what was done',
    [[1, 3], SPENT],
    { done: 'a c', failures: ['quota: b'], failed: 0, attempted: 3, untouched: 4, limitReached: true },
  ],
  [
    'a route that is signed out ends the pass',
    [SIGNED_OUT],
    { done: '', failures: ['provider_exit: a b c'], failed: 3, attempted: 3, untouched: 4 },
  ],
  [
    'one stumble costs its batch, two in a row end the pass',
    [TIMED_OUT, [1, 2, 3], TIMED_OUT],
    { done: 'd e f', failures: ['provider_exit: a b c', 'provider_exit: g'], failed: 4, attempted: 7, untouched: 0 },
  ],
  [
    'two stumbles in a row end the pass',
    [TIMED_OUT, TIMED_OUT],
    { done: '', failures: ['provider_exit: a b c', 'provider_exit: d e f'], failed: 6, attempted: 6, untouched: 1 },
  ],
  [
    'retries that fail one after the other end it too, for all that were left out',
    [[], TIMED_OUT, TIMED_OUT],
    { done: '', failures: ['provider_exit: a b c'], failed: 3, attempted: 3, untouched: 4 },
  ],
  [
    'items that failed by themselves are named, those beside them are done',
    [{ entries: [1], failures: new Map([[2, TIMED_OUT]]) }, [1, 2, 3], [1]],
    { done: 'a d e f g', failures: ['provider_exit: b'], failed: 2, attempted: 7, untouched: 0 },
  ],
])('%s', async (_, answers, expected) => {
  const { pass } = agentWith(answers)
  // Matches in part, so a row may leave out fields that don't matter to it.
  expect(outcome(await pass.run(['a', 'b', 'c', 'd', 'e', 'f', 'g']))).toMatchObject(expected)
})

test.each([
  ['a time-out', TIMED_OUT, 'The provider did not answer in time. The affected items remain pending.'],
  ['a route that fails', SIGNED_OUT, 'The provider request failed. The affected items remain pending.'],
  ['a spent quota', SPENT, /^Provider usage is exhausted\./],
])('%s reads as what it is', async (_, error, message) => {
  const [failure] = (await agentWith([error]).pass.run(['a'])).failures
  expect(failure?.message).toMatch(message)
})

test('mail that came during the call leaves its thread unfinished', async () => {
  const { pass } = agentWith([[1, 2], [1]], {}, ['b', 'c'])
  // `b` was answered but not written, so it isn't retried like an omitted item and needs no
  // further answer.
  expect(outcome(await pass.run(['a', 'b']))).toMatchObject({
    done: 'a',
    failures: ['incomplete_response: b'],
    failed: 1,
  })
  await expect(pass.one('c')).rejects.toThrow('Mail changed on thread c while the agent was working.')
  // Fails before any call is made, which is why two answers are enough for this test.
  await expect(pass.one('empty')).rejects.toThrow('Nothing in empty.')
})

test('mail that came during a call about one thread is no error in the log', async () => {
  const [logError, warn] = [vi.spyOn(console, 'error'), vi.spyOn(console, 'warn')]
  const { pass } = agentWith([[1]], {}, ['a'])
  // Alone in its batch, a changed thread throws and becomes an `item_error`; beside others, as in
  // the test above, it is an `incomplete_response`.
  expect(outcome(await pass.run(['a']))).toMatchObject({ failures: ['item_error: a'], failed: 1 })
  expect(logError).not.toHaveBeenCalled()
  expect(warn).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('the next pass reads that thread again'))
})

test('a batch that is too large takes several calls, and a later failure keeps the earlier ones', async () => {
  // The ids take 4, 5 and 6 characters: 4 + 5 = 9 fits into 10, and 6 more would make 15.
  const { pass, calls } = agentWith([[1, 2], SIGNED_OUT], { maxChars: 10 })
  const result = await pass.run(['four', 'five5', 'sixsix'])
  expect(calls).toEqual(['four five5', 'sixsix'])
  expect(outcome(result)).toMatchObject({
    done: 'four five5',
    failures: ['provider_exit: sixsix'],
    failed: 1,
    attempted: 3,
  })
})

// The limit itself still fits, as 5 + 5 shows. An item above it isn't dropped or cut but gets a
// call of its own, and order is kept.
test.each([
  [
    [4, 4, 4],
    [[4, 4], [4]],
  ],
  [
    [12, 1],
    [[12], [1]],
  ],
  [
    [1, 12, 1],
    [[1], [12], [1]],
  ],
  [[5, 5], [[5, 5]]],
  [[], []],
])('sizes %j fit into calls of ten as %j', (sizes, groups) => {
  expect(chunkByBudget(sizes, 10, (size) => size)).toEqual(groups)
})

// The expected object maps an item's number to the place of its entry in the answer. In the first
// row, with three items asked about, 6 is out of range, 2.5 and '1' are no whole numbers, and of
// the two entries for 2 the earlier one, at place 3, wins. Numbering from 0 is shifted by one only
// if it is complete.
test.each<[string, unknown[], object]>([
  ['shuffled, once too often and with numbers that nobody asked about', [6, 2.5, '1', 2, 1, 2], { 1: 4, 2: 3 }],
  ['from 0', [2, 0, 1], { 1: 1, 2: 2, 3: 0 }],
  ['from 0 with one left out, which could mean anything', [0, 2], {}],
  ['from 0 and from 1', [0, 1, 2, 3], {}],
])('an answer that is numbered %s', (_, numbers, expected) => {
  // The place tells entries with the same number apart.
  const entries = numbers.map((thread, place) => ({ thread, place }))
  const places = [...indexByThread(entries, 3)].map(([number, entry]) => [number, (entry as { place: number }).place])
  expect(Object.fromEntries(places)).toEqual(expected)
})

test('an answer without a list has nothing for anybody', () => {
  expect(indexByThread({ thread: 1 }, 5).size).toBe(0)
  // Members of a list that are no objects are passed over without an error.
  expect(indexByThread([null, 'text', 1], 5).size).toBe(0)
})
