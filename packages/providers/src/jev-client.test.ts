/*
 * Drives `JevClient` along two paths: over HTTP against a fake service that scripts its replies,
 * and through a hand-made `fetch` whose answers the test releases one by one. The client reads
 * `key` and `now` through closures, so a test changes the key or moves the clock by assigning to
 * them, without a new client. `beforeEach` renews all four shared variables. The tests then
 * compare three views of one event: what the caller got, what `health()` and `counters` say, and
 * what reached the service.
 */
import { FakeJev } from '@tolvane/testkit/models/fake-jev.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { JevClient } from './jev-client.ts'

const questions = { reply: { type: 'noul', instructions: 'Is a reply due?' } } as const
const FAILURE = {
  provider: 'jev',
  transient: false,
  message: 'Jev could not evaluate this thread; using the fallback.',
}
/**
 * The client's shortest cool-down. A service that asks for less is still left alone this long.
 */
const FIVE_MINUTES = 300_000

let service: FakeJev
let client: JevClient
let key: string | null
let now: number

beforeEach(async () => {
  service = await FakeJev.start()
  // Both ends start out with the same key. A test that assigns `key` afterwards changes the
  // client's side only.
  service.key = key = 'right-key'
  now = Date.UTC(2026, 7, 19, 9)
  client = newClient()
})
afterEach(() => service.stop())

/**
 * The time limit runs on the real clock, not on `now`, so it is long enough that a slow machine
 * does not trip it.
 */
const newClient = (timeoutMs = 100_000) =>
  new JevClient({ key: () => key, address: service.address, now: () => now, timeoutMs })

const evaluate = () => client.evaluate('Subject: Budget', questions)

test('each question gets an answer of its own type', async () => {
  service.know('Budget', { kind: 'bill', urgency: 1 })
  const { answers } = await client.evaluate('Subject: Budget', {
    kind: { type: 'choice', instructions: 'Which kind?', criteria: { bill: 'A bill', news: 'News' } },
    urgency: { type: 'score', instructions: 'How urgent?', criteria: ['Never', 'Soon', 'Now'] },
  })
  expect(answers.kind.choice).toBe('bill')
  expect(answers.urgency.score).toBeCloseTo(1, 1)
})

test('a judgement comes back, and the client counts what it cost', async () => {
  service.know('Budget', { reply: 0.8 })
  expect(await evaluate()).toMatchObject({ model: 'jev-1.13.0', answers: { reply: { type: 'noul', noul: 0.8 } } })
  expect(service.requests).toEqual([{ model: 'jev-1.13.0', state: 'Subject: Budget', questions }])
  expect(client.health()).toEqual({ configured: true, verified: true, suspended: false, retryAt: null, problem: null })
  expect(client.counters).toMatchObject({ requests: 1, failures: 0, inputTokens: 4, outputTokens: 1 })
})

test('a refused key is not tried again by itself, and a check by hand lifts that', async () => {
  key = 'wrong-key'
  await expect(evaluate()).rejects.toMatchObject(FAILURE)
  const health = { verified: false, suspended: true, retryAt: null, problem: 'authentication' }
  expect(client.health()).toMatchObject(health)
  // The right key alone lifts nothing: the suspension stays in the client's standing, and
  // `evaluate` fails before it sends. Calls that were never sent are not counted, hence still one
  // request and one failure.
  key = 'right-key'
  await expect(evaluate()).rejects.toMatchObject(FAILURE)
  expect(client.counters).toMatchObject({ requests: 1, failures: 1 })
  await client.check()
  expect(client.health()).toMatchObject({ verified: true, suspended: false, problem: null })
  await evaluate()
  // Three requests went out, but the fake lists two: the check and the last evaluation, not the
  // one with the wrong key.
  expect(service.requests).toHaveLength(2)
})

// The wait is the larger of five minutes and what the header asks. `120` means 120,000 ms and is
// raised to 300,000; `600` gives 600,000, as does the date ten minutes after `now`. A date in the
// past gives a negative wait, and text that is neither a number nor ends in ` GMT` counts as zero,
// so both fall back to five minutes.
test.each([
  ['120', FIVE_MINUTES],
  ['600', 600_000],
  ['Wed, 19 Aug 2026 09:10:00 GMT', 600_000],
  ['Wed, 19 Aug 2026 08:00:00 GMT', FIVE_MINUTES],
  ['later in 2050', FIVE_MINUTES],
  [undefined, FIVE_MINUTES],
])('a service that is down and asks to wait until %j is left alone for %i ms', async (retryAfter, waitMs) => {
  service.next({ status: 503, retryAfter })
  await expect(evaluate()).rejects.toMatchObject(FAILURE)
  expect(client.health()).toMatchObject({ problem: 'unavailable', retryAt: now + waitMs })
  // One millisecond before the end the client still refuses without sending. At the exact end it
  // sends again, because the comparison with `retryAt` is strict.
  now += waitMs - 1
  await expect(evaluate()).rejects.toMatchObject(FAILURE)
  expect(service.requests).toHaveLength(1)
  now += 1
  expect(client.health().retryAt).toBeNull()
  await evaluate()
  expect(client.health()).toMatchObject({ verified: true, problem: null })
})

// A timeout and a parser's error both count as `unavailable`. Only a body that parses but fails
// validation raises `SchemaViolationError` and so becomes `invalid_response`.
test.each([
  ['no answer in time', { hangs: true }, 'unavailable'],
  ['a body that is no JSON', { body: '<html>Budget</html>' }, 'unavailable'],
  ['a body that is not sound', { body: { model: 'jev-1.13.0', answers: {}, usage: {} } }, 'invalid_response'],
] as const)('%s begins a cool-down and keeps nothing of the body', async (_, turn, problem) => {
  service.next(turn)
  // This row waits out the limit in real time, so it gets a short one.
  if ('hangs' in turn) client = newClient(200)
  const failure = await evaluate().catch((error) => error)
  expect(failure).toMatchObject(FAILURE)
  // Needs its own check, since `toMatchObject` passes over properties that it does not name. A
  // parser's error kept as the cause would quote the body.
  expect(failure.cause).toBeUndefined()
  expect(client.health()).toMatchObject({ verified: false, problem, retryAt: now + FIVE_MINUTES })
  expect(client.counters).toMatchObject({ requests: 1, failures: 1 })
})

/** A client whose requests are answered by hand. */
function clientWithRequests() {
  const requests: { state: string; answer(response?: Response): void }[] = []
  // Ignores the abort signal, so a request stays out until the test answers it.
  const send: typeof fetch = async (_, init) => {
    const { state } = JSON.parse(String(init?.body))
    const answers = { reply: { type: 'noul', noul: 1 } }
    const sound = Response.json({ model: 'm', answers, usage: { input_tokens: 1, output_tokens: 1 } })
    // `answer()` and `answer(undefined)` both send the sound reply, through the default parameter.
    // The reset test relies on the second form.
    return new Promise((resolve) => requests.push({ state, answer: (response = sound) => resolve(response) }))
  }
  const states = () => requests.map(({ state }) => state).join('')
  return { client: new JevClient({ key: () => key, address: 'https://jev.example', fetch: send }), requests, states }
}

test('four requests are out at a time, and the others go in the order in which they came', async () => {
  const { client, requests, states } = clientWithRequests()
  const asked = [...'abcdef'].map((state) => client.evaluate(state, questions))
  await expect.poll(states).toBe('abcd')
  // Frees one slot while `e` and `f` wait. `g` is asked only after `c` has settled, so it would
  // show up before `e` if a newcomer could take a free slot past the queue.
  requests[2].answer()
  await asked[2]
  asked.push(client.evaluate('g', questions))
  await expect.poll(states).toBe('abcde')
  // Index 2 is answered already. The later requests exist only once an earlier answer has freed a
  // slot, hence the poll before each answer.
  for (const index of [0, 1, 3, 4, 5, 6]) {
    await expect.poll(() => requests[index]).toBeDefined()
    requests[index].answer()
  }
  await Promise.all(asked)
  expect(states()).toBe('abcdefg')
})

test('a reset makes all that waits or is out fail, and none of it touches the new state', async () => {
  const { client, requests, states } = clientWithRequests()
  // Collected before the reset, so that each rejection already has a handler when it comes.
  const outcomes = Promise.allSettled([...'abcdef'].map((state) => client.evaluate(state, questions)))
  await expect.poll(states).toBe('abcd')
  // `a` to `d` are out and keep the old standing. `e` and `f` still wait for a slot; when they get
  // one they find that the standing has changed, and fail unsent.
  client.reset()
  // One response for each way a request can end: sound, key refused, service down, and a body that
  // does not parse. Even the sound one is rejected, because its standing is no longer the current
  // one.
  const responses = [
    undefined,
    new Response(null, { status: 401 }),
    new Response(null, { status: 503 }),
    new Response('?'),
  ]
  for (const [index, response] of responses.entries()) requests[index].answer(response)
  expect((await outcomes).map(({ status }) => status)).toEqual(Array(6).fill('rejected'))
  expect(states()).toBe('abcd')
  expect(client.health()).toEqual({ configured: true, verified: false, suspended: false, retryAt: null, problem: null })
  // Only the four that were sent count; `e` and `f` appear in neither number.
  expect(client.counters).toMatchObject({ requests: 4, failures: 4 })
})

test.each([
  ['no key', null, 'https://jev.example'],
  ['no address', 'key', ''],
  ['an address that would show the key to the network', 'key', 'http://jev.example'],
])('with %s nothing is sent', async (_, heldKey, address) => {
  const send = vi.fn<typeof fetch>()
  const idle = new JevClient({ key: () => heldKey, address, fetch: send })
  await expect(idle.evaluate('', questions)).rejects.toMatchObject(FAILURE)
  await expect(idle.check()).rejects.toMatchObject(FAILURE)
  expect(send).not.toHaveBeenCalled()
  // `configured` speaks of the key alone, so it is true even where the address is unusable. A call
  // turned away before sending records no problem.
  expect(idle.health()).toMatchObject({ configured: heldKey !== null, problem: null })
})
