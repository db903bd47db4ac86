/*
 * Checks `costCents` against sums worked by hand, and its null for models without a price.
 */
import { expect, test } from 'vitest'
import { costCents } from './pricing.ts'
import { NO_USAGE } from './provider.ts'

const usage = { inputTokens: 1000, outputTokens: 500, cacheReadTokens: 2000, cacheWriteTokens: 4000 }

// For the first row, 1000 + 4000 × 1.25 + 2000 × 0.1 = 6200 input tokens at 1, plus 500 output
// tokens at 5, make 8700, or 0.87 cents.
test.each([
  ['claude-haiku-4-5', usage, 0.87],
  ['claude-opus-5', usage, 4.35],
  ['claude-haiku-4-5', NO_USAGE, 0],
])('%s costs by what it read, wrote and cached', (model, used, cents) => {
  expect(costCents(model, used)).toBeCloseTo(cents, 10)
})

// `toString` is inherited by every plain object, so a bare lookup would find it.
test.each(['claude-unheard-of', 'toString'])('%s has no price, which is not the same as free', (model) => {
  expect(costCents(model, usage)).toBeNull()
})
