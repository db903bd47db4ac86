import { mapBounded } from '@tolvane/core/bounded.ts'
import type { FileRequests } from '@tolvane/core/file-requests.ts'
import { type Answer, type ProviderOptions, ProviderRequests } from '@tolvane/core/provider-requests.ts'
import { GmailError, toGmailError } from './gmail-error.ts'
import type { GmailMessage } from './gmail-records.ts'
import { costOf, gmailGate } from './request-costs.ts'

const USER_PATH = '/gmail/v1/users/me'
const GMAIL_HOST = 'https://gmail.googleapis.com'
export const GMAIL_BASE = GMAIL_HOST + USER_PATH

const MESSAGE_FIELDS = 'id,threadId,labelIds,snippet,internalDate,payload(partId,headers,mimeType,filename,body,parts)'

/** What is undefined is left out. */
type Query = Readonly<Record<string, string | number | undefined>>

/**
 * The one way to Gmail. Reads are tried again. A write that may have been done is not: Gmail takes no key that would tell
 * a repeated one, so a mail could go out twice.
 */
export class GmailClient {
  readonly #requests: ProviderRequests

  constructor(options: ProviderOptions) {
    const gate = options.gate ?? gmailGate(options.clock)
    this.#requests = new ProviderRequests('google', { ...options, gate }, toGmailError)
  }

  get<Body>(path: string, query: Query = {}): Answer<Body> {
    const search = new URLSearchParams()
    for (const [name, value] of Object.entries(query)) if (value !== undefined) search.append(name, String(value))
    const url = GMAIL_BASE + path + (search.size > 0 ? `?${search}` : '')
    return this.#requests.retried({ method: 'GET', url, cost: costOf('GET', path) })
  }

  /** The same, or undefined when there is no such thing any more. */
  async getIfThere<Body>(path: string, query?: Query): Answer<Body> {
    try {
      return await this.get(path, query)
    } catch (error) {
      if (error instanceof GmailError && error.status === 404) return undefined
      throw error
    }
  }

  /**
   * Whole messages, in the order of their arrival. One that was deleted meanwhile is left out, and so is one that
   * `requests` had to give up.
   */
  async getMessages(
    ids: readonly string[],
    requests: FileRequests,
    onFetched?: (done: number) => void,
  ): Promise<GmailMessage[]> {
    const messages: GmailMessage[] = []
    let done = 0
    await mapBounded(ids, 4, async (id) => {
      const message = await requests.answer(id, this.#getMessageOrAskAgain(id))
      if (message) messages.push(message)
      onFetched?.(++done)
    })
    return messages
  }

  getMessage(id: string): Answer<GmailMessage> {
    return this.getIfThere(messagePath(id), { format: 'full', fields: MESSAGE_FIELDS })
  }

  /** Each mail is a request of its own, so where one in a hundred breaks off, hardly a page of mail would ever come whole. */
  #getMessageOrAskAgain(id: string): Answer<GmailMessage> {
    return this.getMessage(id).catch((error: unknown) => {
      if (error instanceof TypeError) return this.getMessage(id)
      throw error
    })
  }

  post<Body>(path: string, body: unknown): Answer<Body> {
    return this.#requests.once({ method: 'POST', url: GMAIL_BASE + path, body, cost: costOf('POST', path) })
  }

  /** The request that delivers a mail. */
  postSend<Body>(path: string, body: unknown): Answer<Body> {
    return this.#requests.delivering({ method: 'POST', url: GMAIL_BASE + path, body, cost: costOf('POST', path) })
  }

  /** For a mail of any size: within JSON Gmail takes none of more than 5 MB. */
  upload<Body>(method: 'POST' | 'PUT', path: string, body: unknown, mail: Blob): Answer<Body> {
    const url = `${GMAIL_HOST}/upload${USER_PATH}${path}?uploadType=multipart`
    return this.#requests.once({ method, url, body: related(body, mail), cost: costOf(method, path) })
  }
}

export function messagePath(id: string): string {
  return `/messages/${encodeURIComponent(id)}`
}

/** The boundary is in lower case, since a `Blob` writes its type so. */
function related(body: unknown, mail: Blob): Blob {
  const boundary = `tolvane-${crypto.randomUUID()}`
  const parts = [
    `--${boundary}\r\nContent-Type: application/json; charset=UTF-8\r\n\r\n${JSON.stringify(body)}\r\n`,
    `--${boundary}\r\nContent-Type: message/rfc822\r\n\r\n`,
    mail,
    `\r\n--${boundary}--`,
  ]
  return new Blob(parts, { type: `multipart/related; boundary=${boundary}` })
}
