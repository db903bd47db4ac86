import { mapBounded } from '@tolvane/core/bounded.ts'
import { type Answer, type ProviderOptions, ProviderRequests } from '@tolvane/core/provider-requests.ts'
import { GmailError, toGmailError } from './gmail-error.ts'
import type { GmailMessage } from './gmail-records.ts'

export const GMAIL_BASE = 'https://gmail.googleapis.com/gmail/v1/users/me'

const MESSAGE_FIELDS = 'id,threadId,labelIds,snippet,internalDate,payload(headers,mimeType,filename,body,parts)'

export interface GmailClientOptions extends ProviderOptions {
  /** How many messages are fetched at a time. */
  readonly concurrency?: number
}

/** What is undefined is left out. */
type Query = Readonly<Record<string, string | number | undefined>>

/**
 * The one way to Gmail. Reads are tried again. A write is made once: Gmail takes no key that would tell a repeated one,
 * so a mail could go out twice.
 */
export class GmailClient {
  readonly #requests: ProviderRequests
  readonly #concurrency: number

  constructor(options: GmailClientOptions) {
    this.#requests = new ProviderRequests('google', options, toGmailError)
    this.#concurrency = options.concurrency ?? 4
  }

  get<Body>(path: string, query: Query = {}): Answer<Body> {
    const search = new URLSearchParams()
    for (const [name, value] of Object.entries(query)) if (value !== undefined) search.append(name, String(value))
    return this.#requests.retried({ method: 'GET', url: GMAIL_BASE + path + (search.size > 0 ? `?${search}` : '') })
  }

  /** Whole messages, in the order of their arrival. One that was deleted meanwhile is left out. */
  async getMessages(ids: readonly string[], onFetched?: (done: number) => void): Promise<GmailMessage[]> {
    const messages: GmailMessage[] = []
    let done = 0
    await mapBounded(ids, this.#concurrency, async (id) => {
      const message = await this.#messageIfThere(id)
      if (message) messages.push(message)
      onFetched?.(++done)
    })
    return messages
  }

  post<Body>(path: string, body: unknown): Answer<Body> {
    return this.#requests.once({ method: 'POST', url: GMAIL_BASE + path, body })
  }

  /** The request that delivers a mail. */
  postSend<Body>(path: string, body: unknown): Answer<Body> {
    return this.#requests.delivering({ method: 'POST', url: GMAIL_BASE + path, body })
  }

  async #messageIfThere(id: string): Answer<GmailMessage> {
    try {
      return await this.get(messagePath(id), { format: 'full', fields: MESSAGE_FIELDS })
    } catch (error) {
      if (error instanceof GmailError && error.status === 404) return undefined
      throw error
    }
  }
}

export function messagePath(id: string): string {
  return `/messages/${encodeURIComponent(id)}`
}
