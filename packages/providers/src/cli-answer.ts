import { NO_USAGE, type TokenUsage } from './provider.ts'

/** A changed envelope is passed on whole: it then shows as a broken schema and not as an empty answer. */
export function unwrapEnvelope(raw: string, property: string): string {
  const answer = parsedObject(raw)?.[property]
  return typeof answer === 'string' ? answer.trim() : raw
}

/** Reads the token counts from an agent's event lines, where the last word counts. */
export function parseUsage(format: 'codex' | 'claude' | undefined, stdout: string): TokenUsage {
  if (format === undefined) return NO_USAGE
  for (const line of stdout.split('\n').reverse()) {
    const event = parsedObject(line)
    const usage = event?.usage
    if (typeof usage !== 'object' || usage === null) continue
    if (format === 'claude') return counts(usage, 'cache_read_input_tokens', 'cache_creation_input_tokens')
    if (event?.type === 'turn.completed') return counts(usage, 'cached_input_tokens', 'cache_write_input_tokens')
  }
  return NO_USAGE
}

function counts(usage: object, cacheRead: string, cacheWrite: string): TokenUsage {
  const count = (name: string) => {
    const value = (usage as Record<string, unknown>)[name]
    return typeof value === 'number' ? value : 0
  }
  return {
    inputTokens: count('input_tokens'),
    outputTokens: count('output_tokens'),
    cacheReadTokens: count(cacheRead),
    cacheWriteTokens: count(cacheWrite),
  }
}

/** Only for a run that failed: an answer may well speak of a rate limit. No agent has an exit code for a spent one. */
export function isLimitExhausted(output: string): boolean {
  const text = output.toLowerCase()
  return LIMIT_WORDS.some((words) => text.includes(words))
}

const LIMIT_WORDS = [
  'usage limit',
  'rate limit',
  'rate_limit',
  'too many requests',
  'quota exceeded',
  'resource_exhausted',
  '429',
]

function parsedObject(text: string): Record<string, unknown> | null {
  if (!text.trimStart().startsWith('{')) return null
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}
