import { setTimeout as sleep } from 'node:timers/promises'
import { notSentFrom } from './mail-errors.ts'

export interface ProviderOptions {
  /** Asked before every attempt. */
  readonly token: () => Promise<string>
  readonly maxAttempts?: number
  readonly fetch?: typeof fetch
  readonly sleep?: (ms: number) => Promise<unknown>
  readonly onThrottle?: (wait: { readonly url: string; readonly waitMs: number; readonly attempt: number }) => void
}

export interface ProviderRequest {
  readonly method: string
  readonly url: string
  /** Sent as JSON. A `Blob` is JSON already. */
  readonly body?: unknown
  readonly headers?: Readonly<Record<string, string>>
}

/** The provider answered, and refused. */
export interface ProviderRefusal extends Error {
  /** The identical request could succeed later. */
  readonly isTransient: boolean
  readonly retryAfterMs?: number
}

/** The answer's JSON, or undefined when it has no body. */
export type Answer<Body> = Promise<Body | undefined>

/** Requests to a mailbox's provider in the name of the user. */
export class ProviderRequests {
  readonly #options: ProviderOptions
  readonly #toRefusal: (response: Response, url: string) => Promise<ProviderRefusal>

  constructor(options: ProviderOptions, toRefusal: (response: Response, url: string) => Promise<ProviderRefusal>) {
    this.#options = options
    this.#toRefusal = toRefusal
  }

  /** Tries again, with growing waits, as long as the refusal can pass. */
  retried<Body>(request: ProviderRequest): Answer<Body> {
    return this.#request(request, this.#options.maxAttempts ?? 5, this.#options.token)
  }

  /** For a write that must not be done twice. After a failure it may have been done. */
  once<Body>(request: ProviderRequest): Answer<Body> {
    return this.#request(request, 1, this.#options.token)
  }

  /** For the request that delivers a mail. Without a token it is never made, so nothing can have been sent. */
  delivering<Body>(request: ProviderRequest): Answer<Body> {
    return this.#request(request, 1, () =>
      this.#options.token().catch((error: unknown) => {
        throw notSentFrom(error)
      }),
    )
  }

  async #request<Body>(request: ProviderRequest, attempts: number, token: () => Promise<string>): Answer<Body> {
    const { fetch = globalThis.fetch, sleep: wait = sleep, onThrottle } = this.#options
    const { method, url, body } = request
    for (let attempt = 1; ; attempt++) {
      const response = await fetch(url, {
        method,
        headers: {
          Authorization: `Bearer ${await token()}`,
          Accept: 'application/json',
          ...(body === undefined ? {} : { 'Content-Type': 'application/json' }),
          ...request.headers,
        },
        body: body === undefined || body instanceof Blob ? body : JSON.stringify(body),
        redirect: 'manual', // following one could repeat a write
      })
      if (response.ok) return answerOf(response)
      const refusal = await this.#toRefusal(response, url)
      if (!refusal.isTransient || attempt >= attempts) throw refusal
      const waitMs = refusal.retryAfterMs ?? Math.min(2 ** (attempt - 1) * 1000, 30_000) + Math.random() * 500
      onThrottle?.({ url, waitMs, attempt })
      await wait(waitMs)
    }
  }
}

export async function answerOf<Body>(response: Response): Answer<Body> {
  const text = await response.text()
  return text === '' ? undefined : JSON.parse(text)
}

/** What a `Retry-After` header asks for, in seconds or as an HTTP date, as milliseconds from now. */
export function parseRetryAfter(value: string | null): number | undefined {
  if (!value?.trim()) return undefined
  const seconds = Number(value)
  const waitMs = Number.isNaN(seconds) ? Date.parse(value) - Date.now() : seconds * 1000
  return Number.isNaN(waitMs) ? undefined : Math.max(0, waitMs)
}
