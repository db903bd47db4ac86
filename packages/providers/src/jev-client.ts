import { type JevQuestions, type JevReply, validateJevResult } from './jev-answers.ts'
import type { TokenUsage } from './provider.ts'
import { ProviderError, SchemaViolationError } from './provider-errors.ts'
import { Slots } from './slots.ts'

export const JEV_MODEL = 'jev-1.13.0'

const MAX_IN_FLIGHT = 4
const TIMEOUT_MS = 15_000
const COOL_DOWN_MS = 300_000

export interface JevClientOptions {
  /** Asked at every request, so a new key counts at once. */
  readonly key: () => string | null
  /** Where the service is. Absent: the environment's, read once. Without an address no request is sent. */
  readonly address?: string
  readonly fetch?: typeof fetch
  readonly now?: () => number
  readonly timeoutMs?: number
}

export interface JevResult<Questions extends JevQuestions = JevQuestions> extends JevReply<Questions> {
  readonly durationMs: number
}

export type JevProblem = 'authentication' | 'unavailable' | 'invalid_response'

export interface JevHealth {
  readonly configured: boolean
  /** A request has succeeded since the last reset or failure. */
  readonly verified: boolean
  /** The service refused the key. */
  readonly suspended: boolean
  /** The end of a cool-down, in milliseconds since the epoch. */
  readonly retryAt: number | null
  readonly problem: JevProblem | null
}

/** Of requests that were sent, since the process began. */
export interface JevCounters {
  requests: number
  failures: number
  inputTokens: number
  outputTokens: number
  durationMs: number
}

/** What is known of the service under the present key. */
interface Standing {
  verified: boolean
  suspended: boolean
  retryAt: number
  problem: JevProblem | null
}

const UNKNOWN: Readonly<Standing> = { verified: false, suspended: false, retryAt: 0, problem: null }

/**
 * The one way to the Jev classification service. It leaves a failing service in peace for a while, and a refused key
 * until the user acts. Every failure is the same to its callers: they ask another route.
 */
export class JevClient {
  readonly counters: JevCounters = { requests: 0, failures: 0, inputTokens: 0, outputTokens: 0, durationMs: 0 }
  readonly #key: () => string | null
  readonly #endpoint: URL | null
  readonly #fetch: typeof fetch
  readonly #now: () => number
  readonly #timeoutMs: number
  readonly #slots = new Slots(MAX_IN_FLIGHT)
  /** Each request keeps the one it began with: after a reset nobody reads that any more, so it can spoil nothing. */
  #standing: Standing = { ...UNKNOWN }

  constructor(options: JevClientOptions) {
    this.#key = options.key
    this.#endpoint = endpointAt(options.address ?? process.env.TOLVANE_JEV_URL)
    this.#fetch = options.fetch ?? fetch
    this.#now = options.now ?? Date.now
    this.#timeoutMs = options.timeoutMs ?? TIMEOUT_MS
  }

  /** Without one nothing is ever sent. */
  get hasAddress(): boolean {
    return this.#endpoint !== null
  }

  /** For a new key, or none. */
  reset(): void {
    this.#standing = { ...UNKNOWN }
  }

  health(): JevHealth {
    const { verified, suspended, retryAt, problem } = this.#standing
    const coolingDown = retryAt > this.#now()
    return { configured: Boolean(this.#key()), verified, suspended, retryAt: coolingDown ? retryAt : null, problem }
  }

  /** Asks about a made-up receipt, also while routine requests are held back. */
  async check(): Promise<void> {
    const questions = { receipt: { type: 'noul', instructions: 'Is this a receipt?' } } as const
    await this.#ask('Synthetic receipt. No reply is requested.', questions, true)
  }

  /** `state` is what the questions are about: any JSON value. */
  evaluate<Questions extends JevQuestions>(state: unknown, questions: Questions): Promise<JevResult<Questions>> {
    return this.#ask(state, questions, false)
  }

  async #ask<Questions extends JevQuestions>(state: unknown, questions: Questions, manual: boolean) {
    const before = this.#standing
    return this.#slots.use(async () => {
      const key = this.#standing === before ? this.#key() : null
      if (!key || !this.#endpoint || (!manual && this.#heldBack())) throw failure()
      return this.#send(this.#endpoint, key, { state, questions }, manual)
    })
  }

  async #send<Questions extends JevQuestions>(
    endpoint: URL,
    key: string,
    asked: { state: unknown; questions: Questions },
    manual: boolean,
  ): Promise<JevResult<Questions>> {
    const standing = this.#standing
    const startedAt = this.#now()
    this.counters.requests++
    try {
      const response = await this.#fetch(endpoint, {
        method: 'POST',
        headers: { Authorization: `Bearer ${key}`, 'Content-Type': 'application/json' },
        body: JSON.stringify({ model: JEV_MODEL, ...asked }),
        signal: AbortSignal.timeout(this.#timeoutMs),
      })
      if (response.ok) {
        const body = await response.json()
        const durationMs = this.#now() - startedAt
        const reply = validateJevResult(body, asked.questions)
        if (standing === this.#standing) {
          this.#noteSuccess(reply.usage, manual)
          return { ...reply, durationMs }
        }
      } else noteRefusal(standing, response, this.#now())
    } catch (error) {
      const problem = error instanceof SchemaViolationError ? 'invalid_response' : 'unavailable'
      Object.assign(standing, { verified: false, problem, retryAt: this.#now() + COOL_DOWN_MS })
    } finally {
      this.counters.durationMs += this.#now() - startedAt
    }
    this.counters.failures++
    throw failure()
  }

  #heldBack(): boolean {
    return this.#standing.suspended || this.#standing.retryAt > this.#now()
  }

  #noteSuccess(usage: TokenUsage, manual: boolean): void {
    this.counters.inputTokens += usage.inputTokens
    this.counters.outputTokens += usage.outputTokens
    // A routine request that was already out when another one failed does not lift what that one began.
    if (manual || !this.#heldBack()) Object.assign(this.#standing, UNKNOWN, { verified: true })
  }
}

function noteRefusal(standing: Standing, response: Response, now: number): void {
  standing.verified = false
  if (response.status === 401 || response.status === 403) {
    standing.suspended = true
    standing.problem = 'authentication'
  } else {
    standing.problem = 'unavailable'
    standing.retryAt = now + Math.max(COOL_DOWN_MS, askedWaitMs(response.headers.get('retry-after') ?? '', now))
  }
}

/** The header holds seconds or an HTTP date. */
function askedWaitMs(retryAfter: string, now: number): number {
  if (/^\d+(\.\d+)?$/.test(retryAfter)) return Number(retryAfter) * 1000
  return retryAfter.endsWith(' GMT') ? Date.parse(retryAfter) - now || 0 : 0
}

/** It carries no cause: a parser's error quotes the body. */
function failure(): ProviderError {
  return new ProviderError('jev', 'Jev could not evaluate this thread; using the fallback.', { transient: false })
}

/** Requests carry the key and a mail's text, so they leave this machine only over HTTPS. */
function endpointAt(address: string | undefined): URL | null {
  const url = address ? URL.parse('/v1/systemone', address) : null
  if (url?.protocol === 'https:') return url
  const onThisMachine = url !== null && ['127.0.0.1', '[::1]', 'localhost'].includes(url.hostname)
  return onThisMachine && url.protocol === 'http:' ? url : null
}
