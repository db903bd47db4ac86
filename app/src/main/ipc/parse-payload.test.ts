import { expect, test } from 'vitest'
import { parsePayload } from './parse-payload.ts'

test.each([
  ['{"threadId":"t1","floor":0.7}', { threadId: 't1', floor: 0.7 }],
  ['["t1"]', {}],
  ['null', {}],
  ['"t1"', {}],
  ['{"threadId":', {}],
  ['', {}],
])('%s holds %o', (stored, payload) => {
  expect(parsePayload(stored)).toEqual(payload)
})
