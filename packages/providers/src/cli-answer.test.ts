import { expect, test } from 'vitest'
import { parseUsage, refusalOf, unwrapEnvelope } from './cli-answer.ts'
import { NO_USAGE } from './provider.ts'

test('Codex reports its usage in the last completed turn that has one', () => {
  const stdout = [
    '{"type":"turn.completed","usage":{"input_tokens":1}}',
    '{"type":"turn.completed","usage":{"input_tokens":90,"cached_input_tokens":60,"output_tokens":7}}',
    '{"type":"turn.completed"}',
    '{"type":"other","usage":{"input_tokens":5}}',
    '{"broken',
    'bye',
  ].join('\n')
  const usage = { inputTokens: 30, outputTokens: 7, cacheReadTokens: 60, cacheWriteTokens: 0 }
  expect(parseUsage('codex', stdout)).toEqual(usage)
  expect(parseUsage(undefined, stdout)).toEqual(NO_USAGE)
  expect(parseUsage('codex', 'bye')).toEqual(NO_USAGE)
})

test('Claude Code reports its usage in its envelope', () => {
  const usage = '{"input_tokens":3,"output_tokens":4,"cache_read_input_tokens":5,"cache_creation_input_tokens":6}'
  const stdout = `{"type":"result","usage":${usage}}\n{"usage":null}\n`
  const expected = { inputTokens: 3, outputTokens: 4, cacheReadTokens: 5, cacheWriteTokens: 6 }
  expect(parseUsage('claude', stdout)).toEqual(expected)
})

test.each([
  ['{"result":" {\\"a\\":1}\\n"}', '{"a":1}'],
  ['{"answer":"renamed"}', '{"answer":"renamed"}'],
  ['{"result":{"a":1}}', '{"result":{"a":1}}'],
  ['["result"]', '["result"]'],
  ['no envelope', 'no envelope'],
])('the answer in %s', (raw, answer) => {
  expect(unwrapEnvelope(raw, 'result')).toBe(answer)
})

test.each([
  ['You’ve hit your usage limit. Try again at 4:29 PM.', 'usage limit'],
  ['exceeded retry limit, last status: 429 Too Many Requests', 'usage limit'],
  ['To use Codex with your ChatGPT plan, upgrade to Plus: https://openai.com/chatgpt/pricing.', 'usage limit'],
  ['Your refresh token has expired. Please log out and sign in again.', 'signed out'],
  ['unexpected status 401 Unauthorized: Missing bearer', 'signed out'],
  ['stream disconnected at 10:42:29, request 7f429-401', null],
])('Codex names the cause %j: %s', (message, refusal) => {
  const events = [
    { type: 'item.completed', item: { text: 'The mail says: 429 Too Many Requests, usage limit, sign in again' } },
    { type: 'error', message: 'Reconnecting... 1/5 (unexpected status 429 Too Many Requests)' },
    { type: 'turn.failed', error: { message } },
  ]
  expect(refusalOf('codex', events.map((event) => JSON.stringify(event)).join('\n'))).toBe(refusal)
})

test.each([
  [429, 'You’ve hit your session limit · resets 3am', 'usage limit'],
  [401, 'Failed to authenticate.', 'signed out'],
  [null, 'Not logged in · Please run /login', 'signed out'],
  [500, 'API Error: 500, request 429, 401', null],
])('Claude Code names the status %s and %j: %s', (api_error_status, result, refusal) => {
  expect(refusalOf('claude', JSON.stringify({ is_error: true, api_error_status, result }))).toBe(refusal)
})
