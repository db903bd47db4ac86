import type { TokenUsage } from './provider.ts'

/** Dollars per million tokens. */
const PRICING: Readonly<Record<string, { readonly input: number; readonly output: number }>> = {
  'claude-haiku-4-5': { input: 1, output: 5 },
  'claude-sonnet-5': { input: 3, output: 15 },
  'claude-opus-5': { input: 5, output: 25 },
}

const CACHE_WRITE_FACTOR = 1.25
const CACHE_READ_FACTOR = 0.1

/** Not rounded. Null for a model without a price: no estimate is made. */
export function costCents(model: string, usage: TokenUsage): number | null {
  if (!Object.hasOwn(PRICING, model)) return null
  const price = PRICING[model]
  const inputEquivalent =
    usage.inputTokens + usage.cacheWriteTokens * CACHE_WRITE_FACTOR + usage.cacheReadTokens * CACHE_READ_FACTOR
  return (100 * (inputEquivalent * price.input + usage.outputTokens * price.output)) / 1_000_000
}
