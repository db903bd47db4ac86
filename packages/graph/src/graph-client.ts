import {
  type Answer,
  type ProviderOptions,
  type ProviderRequest,
  ProviderRequests,
} from '@tolvane/core/provider-requests.ts'
import { toGraphError } from './graph-error.ts'

export const GRAPH_BASE = 'https://graph.microsoft.com/v1.0'

type ExtraHeaders = Readonly<Record<string, string>>

/** The one way to Microsoft Graph. Reads are tried again; a write that may have been done is not. */
export class GraphClient {
  readonly #requests: ProviderRequests

  constructor(options: ProviderOptions) {
    this.#requests = new ProviderRequests('microsoft', options, toGraphError)
  }

  /** Takes a path, or a link that Graph gave: it holds the place in a list, so it is followed as it came. */
  get<Body>(url: string, headers?: ExtraHeaders): Answer<Body> {
    return this.#requests.retried(graphRequest('GET', url, undefined, headers))
  }

  /** For who asks again later anyway. Waiting for one mail's second try would only keep all others away. */
  getOnce<Body>(url: string, headers?: ExtraHeaders): Answer<Body> {
    return this.#requests.once(graphRequest('GET', url, undefined, headers))
  }

  /** For what is no JSON. Unless it `isAwaited` it is asked for only once. */
  getBlob(path: string, isAwaited: boolean): Promise<Blob> {
    const request = graphRequest('GET', path, undefined, { Accept: '*/*' })
    return isAwaited ? this.#requests.retriedBlob(request) : this.#requests.onceBlob(request)
  }

  postOnce<Body>(path: string, body: unknown): Answer<Body> {
    return this.#requests.once(graphRequest('POST', path, body))
  }

  /** The request that delivers a mail. */
  postSend<Body>(path: string, body: unknown): Answer<Body> {
    return this.#requests.delivering(graphRequest('POST', path, body))
  }

  patchOnce<Body>(path: string, body: unknown): Answer<Body> {
    return this.#requests.once(graphRequest('PATCH', path, body))
  }

  async deleteOnce(path: string): Promise<void> {
    await this.#requests.once(graphRequest('DELETE', path))
  }

  /** The address is its own permission: it takes no token, and wants none of our other headers. */
  putUploadChunk<Body>(uploadUrl: string, chunk: Uint8Array, contentRange: string): Answer<Body> {
    const headers = {
      'Content-Length': String(chunk.byteLength),
      'Content-Range': contentRange,
      'Content-Type': 'application/octet-stream',
    }
    const body = new Blob([Uint8Array.from(chunk)])
    return this.#requests.once({ method: 'PUT', url: uploadUrl, body, headers, takesNoToken: true })
  }
}

function graphRequest(method: string, url: string, body?: unknown, headers?: ExtraHeaders): ProviderRequest {
  return {
    method,
    cost: 1,
    url: url.startsWith('http') ? url : GRAPH_BASE + url,
    body,
    headers: { ...headers, Prefer: withImmutableIds(headers?.Prefer) },
  }
}

/** Other ids change whenever a message moves. */
function withImmutableIds(prefer: string | undefined): string {
  const wish = 'IdType="ImmutableId"'
  if (!prefer) return wish
  return prefer.includes('IdType=') ? prefer : `${wish}, ${prefer}`
}
