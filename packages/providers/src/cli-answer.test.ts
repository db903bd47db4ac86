import { expect, test } from 'vitest'
import { isLimitExhausted, parseUsage, unwrapEnvelope } from './cli-answer.ts'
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
  const usage = { inputTokens: 90, outputTokens: 7, cacheReadTokens: 60, cacheWriteTokens: 0 }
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
  ["You've hit your usage limit.", true],
  ['stream error: 429 Too Many Requests', true],
  ['RESOURCE_EXHAUSTED', true],
  ['401 Unauthorized', false],
  ['', false],
])('%j speaks of a spent limit: %s', (output, spent) => {
  expect(isLimitExhausted(output)).toBe(spent)
})
