import { setTimeout as sleep } from 'node:timers/promises'
import { notSentFrom } from '@tolvane/core/mail-errors.ts'
import { toGraphError } from './graph-error.ts'

export const GRAPH_BASE = 'https://graph.microsoft.com/v1.0'

export interface GraphClientOptions {
  /** Asked before every attempt. */
  readonly token: () => Promise<string>
  readonly maxAttempts?: number
  readonly fetch?: typeof fetch
  readonly sleep?: (ms: number) => Promise<unknown>
  readonly onThrottle?: (wait: { readonly url: string; readonly waitMs: number; readonly attempt: number }) => void
}

type ExtraHeaders = Readonly<Record<string, string>>

/** The answer's JSON, or undefined when it has no body. */
type Answer<Body> = Promise<Body | undefined>

interface Call {
  readonly method: string
  readonly url: string
  readonly body?: unknown
  readonly headers?: ExtraHeaders
}

/**
 * The one way to Microsoft Graph. Reads are tried again; a write that may have been done is not, so mailbox writes take
 * the forms that end in "Once".
 */
export class GraphClient {
  readonly #token: () => Promise<string>
  readonly #maxAttempts: number
  readonly #fetch: typeof fetch
  readonly #sleep: (ms: number) => Promise<unknown>
  readonly #onThrottle: GraphClientOptions['onThrottle']

  constructor(options: GraphClientOptions) {
    this.#token = options.token
    this.#maxAttempts = options.maxAttempts ?? 5
    this.#fetch = options.fetch ?? fetch
    this.#sleep = options.sleep ?? sleep
    this.#onThrottle = options.onThrottle
  }

  /** Takes a path, or a link that Graph gave: it holds the place in a list, so it is followed as it came. */
  get<Body>(url: string, headers?: ExtraHeaders): Answer<Body> {
    return this.#request({ method: 'GET', url, headers }, this.#maxAttempts)
  }

  post<Body>(path: string, body: unknown, headers?: ExtraHeaders): Answer<Body> {
    return this.#request({ method: 'POST', url: path, body, headers }, this.#maxAttempts)
  }

  postOnce<Body>(path: string, body: unknown, headers?: ExtraHeaders): Answer<Body> {
    return this.#request({ method: 'POST', url: path, body, headers }, 1)
  }

  /** The request that delivers a mail. Without a token it is never made, so nothing can have been sent. */
  postSend<Body>(path: string, body: unknown): Answer<Body> {
    return this.#request({ method: 'POST', url: path, body }, 1, () => this.#tokenBeforeSend())
  }

  patch<Body>(path: string, body: unknown, headers?: ExtraHeaders): Answer<Body> {
    return this.#request({ method: 'PATCH', url: path, body, headers }, this.#maxAttempts)
  }

  patchOnce<Body>(path: string, body: unknown, headers?: ExtraHeaders): Answer<Body> {
    return this.#request({ method: 'PATCH', url: path, body, headers }, 1)
  }

  async deleteOnce(path: string): Promise<void> {
    await this.#request({ method: 'DELETE', url: path }, 1)
  }

  /** The address is its own permission: it takes no token, and must not appear in an error that is stored and shown. */
  async putUploadChunk<Body>(uploadUrl: string, chunk: Uint8Array, contentRange: string): Answer<Body> {
    const headers = {
      'Content-Length': String(chunk.byteLength),
      'Content-Range': contentRange,
      'Content-Type': 'application/octet-stream',
    }
    const response = await this.#fetch(uploadUrl, { method: 'PUT', headers, body: chunk, redirect: 'manual' })
    if (!response.ok) throw await toGraphError(response, uploadUrl.split('?', 1)[0])
    return bodyOf(response)
  }

  async #request<Body>(call: Call, attempts: number, token = this.#token): Answer<Body> {
    const url = call.url.startsWith('http') ? call.url : GRAPH_BASE + call.url
    for (let attempt = 1; ; attempt++) {
      const response = await this.#fetch(url, {
        method: call.method,
        headers: requestHeaders(await token(), call),
        body: call.body === undefined ? undefined : JSON.stringify(call.body),
        redirect: 'manual', // following one could repeat a write
      })
      if (response.ok) return bodyOf(response)
      const error = await toGraphError(response, url)
      if (!error.isTransient || attempt >= attempts) throw error
      const waitMs = error.retryAfterMs ?? Math.min(2 ** (attempt - 1) * 1000, 30_000) + Math.random() * 500
      this.#onThrottle?.({ url, waitMs, attempt })
      await this.#sleep(waitMs)
    }
  }

  async #tokenBeforeSend(): Promise<string> {
    try {
      return await this.#token()
    } catch (error) {
      throw notSentFrom(error)
    }
  }
}

function requestHeaders(token: string, call: Call): ExtraHeaders {
  return {
    Authorization: `Bearer ${token}`,
    Accept: 'application/json',
    ...(call.body === undefined ? {} : { 'Content-Type': 'application/json' }),
    ...call.headers,
    Prefer: withImmutableIds(call.headers?.Prefer),
  }
}

/** Other ids change whenever a message moves. */
function withImmutableIds(prefer: string | undefined): string {
  const wish = 'IdType="ImmutableId"'
  if (!prefer) return wish
  return prefer.includes('IdType=') ? prefer : `${wish}, ${prefer}`
}

async function bodyOf<Body>(response: Response): Answer<Body> {
  const text = await response.text()
  return text === '' ? undefined : JSON.parse(text)
}
