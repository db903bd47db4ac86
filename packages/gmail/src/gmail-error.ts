import { isOtherPage, parseRetryAfter } from '@tolvane/core/provider-requests.ts'

interface ErrorDetail {
  readonly status: number
  readonly url: string
  readonly detail: string
  readonly reason?: string
  readonly retryAfterMs?: number
}

/** Gmail answered, and refused. */
export class GmailError extends Error {
  override readonly name = 'GmailError'
  readonly status: number
  readonly detail: string
  /** Google's own word for it, such as "notFound". */
  readonly reason?: string
  readonly retryAfterMs?: number

  constructor({ status, url, detail, reason, retryAfterMs }: ErrorDetail) {
    super(`Gmail ${status} on ${url}: ${detail}`)
    this.status = status
    this.detail = detail
    this.reason = reason
    this.retryAfterMs = retryAfterMs
  }

  /** The identical request could succeed later. */
  get isTransient(): boolean {
    return this.isRateLimit || this.status >= 500 || (this.status === 401 && !this.refusesToken)
  }

  /** There were too many requests. Nothing was done. */
  get isRateLimit(): boolean {
    return this.status === 429 || this.#isForbiddenFor('rateLimitExceeded', 'userRateLimitExceeded')
  }

  /** Without Google's own word it was a proxy that refused, and the grant is as good as before. */
  get refusesToken(): boolean {
    return this.status === 401 && this.reason !== undefined
  }

  /** The Google Cloud project has the Gmail API switched off. */
  get isApiDisabled(): boolean {
    return this.#isForbiddenFor('accessNotConfigured')
  }

  /** The grant lacks a scope that the call needs. */
  get isInsufficientScope(): boolean {
    return this.#isForbiddenFor('insufficientPermissions')
  }

  #isForbiddenFor(...reasons: string[]): boolean {
    return this.status === 403 && reasons.includes(this.reason ?? '')
  }
}

/**
 * Whether nothing but this one mail or file is kept back, by Gmail or by a gateway. Without a connection or a grant, or after
 * too many requests, no other would be given either.
 */
export function isRefusal(error: unknown): boolean {
  if (!(error instanceof GmailError)) return isOtherPage(error)
  return !error.isRateLimit && !error.isApiDisabled && !error.isInsufficientScope
}

interface ErrorBody {
  readonly error?: {
    readonly message?: string
    readonly status?: string
    readonly errors?: readonly { readonly reason?: string }[]
  }
}

export async function toGmailError(response: Response, url: string): Promise<GmailError> {
  const body = (await response.json().catch(() => null)) as ErrorBody | null
  const detail = body?.error?.message || response.statusText
  return new GmailError({
    status: response.status,
    url: url.split('?', 1)[0], // the rest can tell what the user searched for
    detail,
    reason: body?.error?.errors?.[0]?.reason ?? body?.error?.status,
    retryAfterMs: parseRetryAfter(response.headers.get('Retry-After')) ?? namedWait(detail, response),
  })
}

/** Gmail may say only in its message when to come back. That is a time of its own clock, not of this machine's. */
function namedWait(message: string, { headers }: Response): number | undefined {
  const until = Date.parse(/retry after (\S+)/i.exec(message)?.[1] ?? '')
  const now = Date.parse(headers.get('Date') ?? '') || Date.now()
  return Number.isNaN(until) ? undefined : Math.max(0, until - now)
}
