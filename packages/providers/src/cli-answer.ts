import { NO_USAGE, type TokenUsage } from './provider.ts'

export type EventFormat = 'codex' | 'claude'

/** A changed envelope is passed on whole: it then shows as a broken schema and not as an empty answer. */
export function unwrapEnvelope(raw: string, property: string): string {
  const answer = parsedObject(raw)?.[property]
  return typeof answer === 'string' ? answer.trim() : raw
}

/** Reads the token counts from an agent's event lines, where the last word counts. */
export function parseUsage(format: EventFormat | undefined, stdout: string): TokenUsage {
  for (const { type, usage } of eventsFromLast(stdout)) {
    if (typeof usage !== 'object' || usage === null) continue
    if (format === 'claude') return counts(usage, 'cache_read_input_tokens', 'cache_creation_input_tokens')
    if (format === 'codex' && type === 'turn.completed') return codexCounts(usage)
  }
  return NO_USAGE
}

/** Codex counts the cached tokens among the input too. */
function codexCounts(usage: object): TokenUsage {
  const { inputTokens, ...others } = counts(usage, 'cached_input_tokens', 'cache_write_input_tokens')
  return { inputTokens: Math.max(0, inputTokens - others.cacheReadTokens - others.cacheWriteTokens), ...others }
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

/** Why a run failed, as far as it matters to the user. */
export type Refusal = 'usage limit' | 'signed out' | null

/**
 * Only the cause that the agent names is looked at. The rest of its output quotes mail, and holds "429" by chance in ids
 * and in times of day.
 */
export function refusalOf(format: EventFormat | undefined, stdout: string): Refusal {
  const cause = format === 'codex' ? codexCause(stdout) : format === 'claude' ? claudeCause(stdout) : ''
  if (USAGE_LIMIT.test(cause)) return 'usage limit'
  return SIGNED_OUT.test(cause) ? 'signed out' : null
}

/** A ChatGPT plan without Codex has no usage either, and Codex then says "upgrade to Plus". */
const USAGE_LIMIT =
  /usage limit|rate.limit|too many requests|quota exceeded|resource_exhausted|your chatgpt plan|^429\b/i
const SIGNED_OUT = /sign in again|not logged in|401 unauthorized|^401\b/i

function codexCause(stdout: string): string {
  for (const { type, error } of eventsFromLast(stdout)) {
    if (type === 'turn.failed') return String((error as { message?: unknown } | undefined)?.message)
  }
  return ''
}

function claudeCause(stdout: string): string {
  for (const { is_error, api_error_status: status, result } of eventsFromLast(stdout)) {
    if (is_error === true) return `${status ?? ''} ${result}`.trim()
  }
  return ''
}

/** Standard output, one event a line, the last first. */
function* eventsFromLast(stdout: string): Generator<Record<string, unknown>> {
  for (const line of stdout.split('\n').reverse()) {
    const event = parsedObject(line)
    if (event) yield event
  }
}

function parsedObject(text: string): Record<string, unknown> | null {
  if (!text.trimStart().startsWith('{')) return null
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}
