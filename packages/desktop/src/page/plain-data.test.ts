import { expect, test } from 'vitest'
import { decode, encode } from './plain-data.ts'

test.each([
  ['null, omitted and absent', [null, undefined, { given: undefined, none: null }]],
  ['nothing at all', undefined],
  ['numbers that JSON lacks', [Number.NaN, Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY, 1.5]],
  ['texts that look like marks', ['\u0001', '\u0001NaN', '\u0001\u0001', '\\u0001', '']],
  ['lists in records in lists', [{ rows: [{ id: 'a', at: undefined }, [undefined]] }]],
])('%s arrive as they were', (_what, value) => {
  expect(decode(encode(value))).toStrictEqual(value)
})
