import { FakeAnthropic } from '@tolvane/testkit/models/fake-anthropic.ts'
import { beforeEach, expect, test } from 'vitest'
import { ApiAdapter } from './api-adapter.ts'
import type { CompletionRequest } from './provider.ts'
import { SchemaViolationError } from './provider-errors.ts'

const SCHEMA = {
  type: 'object',
  properties: { category: { type: 'string', enum: ['fyi', 'waiting'] } },
  required: ['category'],
  additionalProperties: false,
}
const request: CompletionRequest = {
  system: 'You sort mail.',
  messages: [{ role: 'user', content: 'Subject: Budget' }],
  schema: SCHEMA,
}

let api: FakeAnthropic
let adapter: ApiAdapter
beforeEach(() => {
  api = new FakeAnthropic()
  adapter = new ApiAdapter({ client: api.client })
})

test('the answer comes through one strict tool, and is priced by the model that was asked for', async () => {
  api.know('Budget', { category: 'waiting' })
  const result = await adapter.complete({ ...request, maxTokens: 400 })
  expect(result).toMatchObject({
    value: { category: 'waiting' },
    text: '{"category":"waiting"}',
    provider: 'anthropic-api',
    model: 'claude-haiku-4-5-20251001',
  })
  expect(result.costCents).toBeGreaterThan(0)
  expect(api.requests).toEqual([
    {
      model: 'claude-haiku-4-5',
      max_tokens: 400,
      system: 'You sort mail.',
      messages: request.messages,
      tools: [
        { name: 'result', description: 'Return the result in the required shape.', strict: true, input_schema: SCHEMA },
      ],
      tool_choice: { type: 'tool', name: 'result' },
    },
  ])
})

test('a sentence before the answer is not the answer', async () => {
  api.next({ says: { category: 'fyi' }, preface: 'Here you are: {"category":"waiting"}' })
  expect((await adapter.complete(request)).value).toEqual({ category: 'fyi' })
})

test('without a schema the answer is prose', async () => {
  const result = await adapter.complete({ ...request, schema: undefined })
  expect(result).toMatchObject({ value: { text: 'A made-up answer.' }, text: 'A made-up answer.' })
  expect(api.requests[0]).not.toHaveProperty('tools')
  expect(api.requests[0].max_tokens).toBe(2048)
})

test.each([
  ['claude-haiku-4-5', 14_746],
  ['claude-sonnet-5', 3687],
  ['claude-opus-5', 1844],
  ['claude-new', 3687],
])('%s caches a system text from %i characters on', async (model, length) => {
  const small = new ApiAdapter({ client: api.client, model })
  const ask = (size: number, cachePrefix?: boolean) =>
    small.complete({ ...request, system: 'x'.repeat(size), cachePrefix })
  await ask(length - 1, true)
  await ask(length)
  expect((await ask(length, true)).usage.cacheWriteTokens).toBeGreaterThan(0)
  expect((await ask(length, true)).usage.cacheReadTokens).toBeGreaterThan(0)
  expect(api.requests.map(({ system }) => typeof system)).toEqual(['string', 'string', 'object', 'object'])
})

test.each([
  [{ refuses: 401, message: 'invalid x-api-key' }, /^Anthropic API 401: invalid x-api-key/, false],
  [{ refuses: 413, message: 'too long' }, /^Anthropic API 413: .*too long/, false],
  [{ refuses: 429, message: 'slow down' }, /^Anthropic API 429: .*slow down/, true],
  [{ refuses: 529, message: 'overloaded' }, /^Anthropic API 529: .*overloaded/, true],
  [{ hangs: true }, /^Anthropic API : Request .*timed out/, true],
] as const)('%j is told apart as a failure for good or for now', async (turn, message, transient) => {
  api.next(turn)
  const failure = adapter.complete({ ...request, timeoutMs: 'hangs' in turn ? 200 : 100_000 })
  await expect(failure).rejects.toMatchObject({
    name: 'hangs' in turn ? 'TimeOutError' : 'ProviderError',
    provider: 'anthropic-api',
    message: expect.stringMatching(message),
    transient,
  })
})

test.each([
  ['prose in place of the tool', { says: 'I would rather not.' }],
  ['an answer that the API itself marks as broken', { says: { category: 7 }, stopReason: 'schema_enforcement_failed' }],
  ['an answer that was cut off', { says: {}, stopReason: 'max_tokens' }],
  ['a refusal in the middle of an answer', { says: { category: 'fyi' }, stopReason: 'refusal' }],
])('%s breaks the schema', async (_, turn) => {
  api.next(turn)
  await expect(adapter.complete(request)).rejects.toBeInstanceOf(SchemaViolationError)
})

test('a batch is submitted, watched and read', async () => {
  api.next(
    { says: { category: 'fyi' } },
    { says: 'Prose.' },
    { refuses: 400, message: 'no' },
    { hangs: true },
    { says: {}, stopReason: 'max_tokens' },
  )
  const requests = ['a', 'b', 'c', 'd', 'e'].map((customId) => ({
    customId,
    request: { ...request, cachePrefix: true },
  }))
  const { batchId, ...submitted } = await adapter.submitBatch(requests)
  expect(submitted).toEqual({ processing: 5, succeeded: 0, errored: 0, ended: false })
  expect(await adapter.batchStatus(batchId)).toEqual({ batchId, processing: 0, succeeded: 3, errored: 2, ended: true })
  const results = await adapter.batchResults(batchId)
  expect(results.map(({ usage, ...result }) => ({ ...result, used: usage.inputTokens > 0 }))).toEqual([
    { customId: 'a', value: { category: 'fyi' }, used: true },
    { customId: 'b', value: { text: 'Prose.' }, used: true },
    { customId: 'c', error: 'errored', used: false },
    { customId: 'd', error: 'expired', used: false },
    { customId: 'e', error: 'errored', used: true }, // cut off, and paid for
  ])
  await expect(adapter.cancelBatch(batchId)).rejects.toThrow('The batch has ended.')
})

test('a cancelled batch counts its items as failed', async () => {
  const { batchId } = await adapter.submitBatch([{ customId: 'a', request }])
  await adapter.cancelBatch(batchId)
  expect(await adapter.batchStatus(batchId)).toMatchObject({ errored: 1, ended: true })
  expect(api.requests).toEqual([])
})

test('without a key nothing is asked', async () => {
  const keyless = new ApiAdapter({ apiKey: '' })
  expect(await keyless.available()).toMatchObject({ available: false })
  const refusal = { message: 'No ANTHROPIC_API_KEY is set.', transient: false }
  await expect(keyless.complete(request)).rejects.toMatchObject(refusal)
  await expect(keyless.submitBatch([])).rejects.toMatchObject(refusal)
})
