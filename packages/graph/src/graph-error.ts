import { isOtherPage, parseRetryAfter } from '@tolvane/core/provider-requests.ts'

interface ErrorDetail {
  readonly status: number
  /** Shown and logged, so it must hold no secret: neither an upload's permission nor what the user searched for. */
  readonly url: string
  readonly detail: string
  readonly code?: string
  readonly retryAfterMs?: number
}

/** Graph answered, and refused. */
export class GraphError extends Error {
  override readonly name = 'GraphError'
  readonly status: number
  readonly detail: string
  /** Graph's own word for it, such as "ErrorItemNotFound". */
  readonly code?: string
  readonly retryAfterMs?: number

  constructor({ status, url, detail, code, retryAfterMs }: ErrorDetail) {
    super(`Graph ${status} on ${url}: ${detail}`)
    this.status = status
    this.detail = detail
    this.code = code
    this.retryAfterMs = retryAfterMs
  }

  /** The identical request could succeed later. Without Graph's own word, somebody on the way refused it. */
  get isTransient(): boolean {
    return this.isRateLimit || this.status >= 500 || this.code === undefined
  }

  /** There were too many requests. Nothing was done. */
  get isRateLimit(): boolean {
    return this.status === 429
  }

  /** It may want another token though the grant is as good as before. */
  get refusesToken(): boolean {
    return this.status === 401 && this.code !== undefined
  }
}

/** Companies let a gateway answer in place of a file, such as while it is being checked. */
export class OtherPageError extends Error {
  override readonly name = 'OtherPageError'
  readonly isTransient = true

  constructor() {
    super('Something between you and Outlook sent a page in place of this file. Try again later.')
  }
}

/** A folder's feed leads on and on, and brings nothing new. */
export class EndlessFeedError extends Error {
  override readonly name = 'EndlessFeedError'
}

/**
 * Whether nothing but this one mail, file or folder is kept back, by Outlook or by a gateway. Without a connection or a
 * grant, or after too many requests, no other would be given either.
 */
export function isRefusal(error: unknown): error is Error {
  if (error instanceof GraphError) return !error.isRateLimit
  return isOtherPage(error) || error instanceof OtherPageError || error instanceof EndlessFeedError
}

export async function toGraphError(response: Response, url: string): Promise<GraphError> {
  const body = (await response.json().catch(() => null)) as { error?: { code?: string; message?: string } } | null
  return new GraphError({
    status: response.status,
    url: url.split('?', 1)[0],
    detail: body?.error?.message || response.statusText,
    code: body?.error?.code,
    retryAfterMs: parseRetryAfter(response.headers.get('Retry-After')),
  })
}
