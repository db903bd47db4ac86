import { type Clock, systemClock } from './clock.ts'
import { type Impatience, impatientFetch } from './impatient-fetch.ts'
import { NoAnswerError, NotSignedInError, notSentFrom } from './mail-errors.ts'
import type { MailProvider } from './mail-source.ts'
import { isInBackground, RequestGate } from './request-gate.ts'

export interface ProviderOptions extends Impatience {
  /** Asked before every attempt. With a token that the provider has turned down, for another one. */
  readonly token: (refused?: string) => Promise<string>
  /** One for each mailbox, however many clients it has. */
  readonly gate?: RequestGate
  readonly maxAttempts?: number
  readonly clock?: Clock
  readonly onThrottle?: (wait: { readonly url: string; readonly waitMs: number; readonly attempt: number }) => void
}

export interface ProviderRequest {
  readonly method: string
  readonly url: string
  /** Sent as JSON. A `Blob` goes out as it is, with its own type if it has one. */
  readonly body?: unknown
  readonly headers?: Readonly<Record<string, string>>
  /** In the provider's own units, where it counts them. */
  readonly cost?: number
  /** The address is its own permission, and a token beside it an error. */
  readonly takesNoToken?: boolean
}

/** The provider answered, and refused. */
export interface ProviderRefusal extends Error {
  readonly status: number
  /** In the provider's own words. */
  readonly detail: string
  /** The identical request could succeed later. */
  readonly isTransient: boolean
  /** There were too many requests. Nothing was done, so also a write can be repeated. */
  readonly isRateLimit: boolean
  /** The provider itself, not a proxy on the way, wants another token. */
  readonly refusesToken: boolean
  readonly retryAfterMs?: number
}

/** The answer's JSON, or undefined when it has no body. */
export type Answer<Body> = Promise<Body | undefined>

const RATE_WAIT_MS = 60_000

type Delivery = 'repeatable' | 'once' | 'delivering'

/** Requests to a mailbox's provider in the name of the user. */
export class ProviderRequests {
  readonly #provider: MailProvider
  readonly #options: ProviderOptions
  readonly #toRefusal: (response: Response, url: string) => Promise<ProviderRefusal>
  readonly #gate: RequestGate
  readonly #clock: Clock

  constructor(
    provider: MailProvider,
    options: ProviderOptions,
    toRefusal: (response: Response, url: string) => Promise<ProviderRefusal>,
  ) {
    this.#provider = provider
    this.#options = options
    this.#toRefusal = toRefusal
    this.#clock = options.clock ?? systemClock
    this.#gate = options.gate ?? new RequestGate({ atOnce: 4, clock: this.#clock })
  }

  /** Tries again, with growing waits, as long as the refusal can pass. */
  async retried<Body>(request: ProviderRequest): Answer<Body> {
    return answerOf(await this.#request(request, 'repeatable'))
  }

  /** The same for what is no JSON. */
  async retriedBlob(request: ProviderRequest): Promise<Blob> {
    return (await this.#request(request, 'repeatable')).blob()
  }

  /** For who asks again later anyway. */
  async onceBlob(request: ProviderRequest): Promise<Blob> {
    return (await this.#request(request, 'once')).blob()
  }

  /** For a write that must not be done twice. After a failure other than a refusal it may have been done. */
  async once<Body>(request: ProviderRequest): Answer<Body> {
    return answerOf(await this.#request(request, 'once'))
  }

  /** For the request that delivers a mail. Without a token it is never made, so nothing can have been sent. */
  async delivering<Body>(request: ProviderRequest): Answer<Body> {
    return answerOf(await this.#request(request, 'delivering'))
  }

  async #request(request: ProviderRequest, delivery: Delivery): Promise<Response> {
    const { maxAttempts = 5, onThrottle } = this.#options
    const { url } = request
    let refusedToken: string | undefined
    for (let attempt = 1; ; attempt++) {
      const { response, token } = await this.#gate.pass(request.cost ?? 0, () =>
        this.#attempt(request, delivery, refusedToken),
      )
      if (response.ok) return response
      const refusal = await this.#toRefusal(response, url)
      if (refusal.status === 401 && token !== undefined) {
        if (refusedToken === undefined) {
          refusedToken = token // nothing was done, whoever refused it
          continue
        }
        if (refusal.refusesToken) throw this.#notSignedIn(refusal, delivery)
      }
      const mayRepeat = refusal.isRateLimit || (refusal.isTransient && delivery === 'repeatable')
      const isPatient = refusal.isRateLimit && isInBackground() // giving up would only mean to begin again
      if (!mayRepeat || (attempt >= maxAttempts && !isPatient)) throw refusal
      const waitMs = refusal.retryAfterMs ?? (refusal.isRateLimit ? RATE_WAIT_MS : growingWait(attempt))
      onThrottle?.({ url, waitMs, attempt })
      if (refusal.isRateLimit) this.#gate.closeFor(waitMs, refusal)
      else await new Promise<void>((resume) => this.#clock.after(waitMs, resume))
    }
  }

  async #attempt(
    { method, url, body, headers, takesNoToken = false }: ProviderRequest,
    delivery: Delivery,
    refusedToken: string | undefined,
  ): Promise<{ response: Response; token?: string }> {
    const token = takesNoToken ? undefined : await this.#token(delivery, refusedToken)
    const isBlob = body instanceof Blob
    const init = {
      method,
      headers: {
        ...(token !== undefined && { Authorization: `Bearer ${token}`, Accept: 'application/json' }),
        ...(body === undefined ? {} : { 'Content-Type': (isBlob && body.type) || 'application/json' }),
        ...headers,
      },
      body: body === undefined || isBlob ? body : JSON.stringify(body),
    }
    return { response: await impatientFetch(url, init, this.#options), token }
  }

  #token(delivery: Delivery, refused: string | undefined): Promise<string> {
    return this.#options.token(refused).catch((error: unknown) => {
      throw delivery === 'delivering' ? notSentFrom(error) : error
    })
  }

  #notSignedIn(refusal: ProviderRefusal, delivery: Delivery): Error {
    const error = new NotSignedInError(this.#provider, refusal)
    return delivery === 'delivering' ? notSentFrom(error, refusal.status) : error
  }
}

export async function answerOf<Body>(response: Response): Answer<Body> {
  const text = await response.text()
  try {
    return text === '' ? undefined : JSON.parse(text)
  } catch (cause) {
    // A hotel's sign-in page, say.
    throw new NoAnswerError('Something on the way answered in place of the mail service. Check your connection.', cause)
  }
}

/** Whether that has happened. A gateway may also keep back one mail alone. */
export function isOtherPage(error: unknown): boolean {
  return error instanceof NoAnswerError && error.cause instanceof SyntaxError
}

/** What a `Retry-After` header asks for, in seconds or as an HTTP date, as milliseconds from now. */
export function parseRetryAfter(value: string | null, now = Date.now()): number | undefined {
  if (!value?.trim()) return undefined
  const seconds = Number(value)
  const waitMs = Number.isNaN(seconds) ? Date.parse(value) - now : seconds * 1000
  return Number.isNaN(waitMs) ? undefined : Math.max(0, waitMs)
}

function growingWait(attempt: number): number {
  return Math.min(2 ** (attempt - 1) * 1000, 30_000) + Math.random() * 500
}
