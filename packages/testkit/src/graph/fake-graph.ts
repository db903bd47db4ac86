import { once } from 'node:events'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { buffer } from 'node:stream/consumers'
import { FakeIdentity } from './fake-identity.ts'
import { FakeMailbox } from './fake-mailbox.ts'
import { type GraphAnswer, Refusal, refusalAnswer } from './graph-answers.ts'
import { GraphApi } from './graph-api.ts'

export interface SeenRequest {
  /** Counts from 1. */
  readonly number: number
  readonly method: string
  readonly host: string
  /** With its query, as the client wrote it. */
  readonly path: string
  readonly headers: Readonly<Record<string, string | string[] | undefined>>
}

/** What goes wrong with one request. */
export type Fault =
  /** The service refuses before it does anything. */
  | { readonly status: number; readonly code?: string; readonly retryAfter?: string }
  /** The connection breaks before the service does anything. */
  | 'no answer'
  /** The service does as asked, but the connection breaks before it can say so. */
  | 'answer lost'

const GRAPH_HOST = 'graph.microsoft.com'
const SIGN_IN_HOST = 'login.microsoftonline.com'
const UPLOAD_HOST = 'outlook.office.com'

/**
 * Microsoft Graph and its sign-in, on this machine. Give the application `fetch` and `openBrowser` in place of the real
 * ones; it then signs in, reads and sends as it always does.
 *
 *     const graph = await FakeGraph.start()
 *     graph.mailbox.add({ subject: 'Invoice 4711', html: '<p>Due on Friday.</p>' })
 *     graph.fault = (request) => (request.number === 3 ? { status: 503 } : null)
 *     await graph.close()
 */
export class FakeGraph {
  readonly mailbox: FakeMailbox
  readonly identity: FakeIdentity
  readonly requests: SeenRequest[] = []
  /** Asked about every request. */
  fault: (request: SeenRequest) => Fault | null = () => null
  readonly #server: Server
  readonly #apis = new Map<FakeMailbox, GraphApi>()

  private constructor() {
    this.mailbox = this.addMailbox('ana@example.com', 'Ana Lindqvist')
    this.identity = new FakeIdentity(this.mailbox)
    this.#server = createServer((request, response) => void this.#serve(request, response))
  }

  static async start(): Promise<FakeGraph> {
    const graph = new FakeGraph()
    graph.#server.listen(0, '127.0.0.1')
    await once(graph.#server, 'listening')
    return graph
  }

  async close(): Promise<void> {
    this.#server.closeAllConnections()
    this.#server.close()
    await once(this.#server, 'close')
  }

  /** Another user's. Set `identity.user` to sign in to it. */
  addMailbox(address: string, name: string): FakeMailbox {
    const mailbox = new FakeMailbox(address, name)
    this.#apis.set(mailbox, new GraphApi(mailbox))
    return mailbox
  }

  /** Every delta link given out so far is refused from now on. */
  expireCursors(): void {
    for (const api of this.#apis.values()) api.feed.expire()
  }

  readonly openBrowser = (url: string): Promise<void> => this.identity.browse(url)

  /** Takes requests for the real addresses. */
  readonly fetch: typeof globalThis.fetch = (input, init) => {
    const url = new URL(input as string | URL) // our clients never build a Request
    const { port } = this.#server.address() as AddressInfo
    return globalThis.fetch(`http://127.0.0.1:${port}/${url.host}${url.pathname}${url.search}`, init)
  }

  async #serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const url = new URL(`https:/${request.url}`)
    const seen: SeenRequest = {
      number: this.requests.length + 1,
      method: request.method ?? '',
      host: url.host,
      path: url.pathname.replace(/^\/v1\.0(?=\/)/, '') + url.search,
      headers: request.headers,
    }
    this.requests.push(seen)
    const fault = this.fault(seen)
    const body = await buffer(request)
    if (fault === 'no answer') return void request.socket.destroy()
    const answer = typeof fault === 'object' && fault ? refused(fault) : this.#answer(seen, url, body)
    if (fault === 'answer lost') return void request.socket.destroy()
    if (typeof fault === 'object' && fault?.retryAfter) response.setHeader('Retry-After', fault.retryAfter)
    response.writeHead(answer.status, { 'Content-Type': 'application/json' })
    response.end(answer.body === undefined ? undefined : JSON.stringify(answer.body))
  }

  #answer(request: SeenRequest, url: URL, body: Buffer): GraphAnswer {
    try {
      if (url.host === SIGN_IN_HOST) return this.identity.token(new URLSearchParams(body.toString()))
      if (url.host === UPLOAD_HOST) return this.#upload(request, url, body)
      if (url.host === GRAPH_HOST) return this.#graph(request, url, body)
      return { status: 502 }
    } catch (error) {
      if (error instanceof Refusal) return refusalAnswer(error)
      throw error
    }
  }

  #graph({ method, headers }: SeenRequest, url: URL, body: Buffer): GraphAnswer {
    const mailbox = this.identity.mailboxOf(headers.authorization as string | undefined)
    const api = mailbox && this.#apis.get(mailbox)
    if (!api) throw new Refusal(401, 'InvalidAuthenticationToken', 'Access token has expired or is not yet valid.')
    return api.answer({
      method,
      url,
      segments: url.pathname.split('/').slice(2).map(decodeURIComponent),
      prefer: String(headers.prefer ?? ''),
      body: body.length > 0 ? JSON.parse(body.toString()) : {},
    })
  }

  /** The address itself is the permission, and a token beside it is an error. */
  #upload({ headers }: SeenRequest, url: URL, body: Buffer): GraphAnswer {
    if (headers.authorization) throw new Refusal(401, 'InvalidAudience', 'An upload takes no access token.')
    const token = url.searchParams.get('authtoken') ?? ''
    for (const api of this.#apis.values()) {
      const answer = api.drafts.upload(token, String(headers['content-range']), body)
      if (answer) return answer
    }
    throw new Refusal(404, 'ErrorItemNotFound', 'The upload session was not found.')
  }
}

function refused({ status, code = 'FaultInjected' }: { status: number; code?: string }): GraphAnswer {
  return refusalAnswer(new Refusal(status, code, 'The service was told to refuse this request.'))
}
