import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { buffer } from 'node:stream/consumers'

export interface SeenRequest {
  /** Counts from 1. */
  readonly number: number
  readonly method: string
  readonly host: string
  /** Below the service's root and with its query, as the client wrote it. */
  readonly path: string
  readonly headers: Readonly<Record<string, string | string[] | undefined>>
}

/** What goes wrong with one request. */
export type Fault =
  /** The service refuses before it does anything, with its own word for the reason. */
  | { readonly status: number; readonly code?: string; readonly retryAfter?: string }
  /** Somebody on the way, such as a proxy, answers in the service's place. */
  | { readonly status: number; readonly page: string }
  /** The connection breaks before the service does anything. */
  | 'no answer'
  /** The service does nothing and says nothing. The connection stays. */
  | 'silence'
  /** The service does as asked, but the connection breaks before it can say so. */
  | 'answer lost'
  /** The same, in the middle of what it says. */
  | 'answer cut off'
  /** The service does as asked, begins to say so, and never ends. The connection stays. */
  | 'answer stalls'

export interface ServiceAnswer {
  readonly status: number
  /** Goes out as JSON, but for text and bytes, which go out as they are. */
  readonly body?: unknown
  readonly headers?: Readonly<Record<string, string>>
}

/** Ends a request with the service's refusal. */
export class Refusal extends Error {
  readonly status: number
  readonly code: string

  constructor(status: number, code: string, message: string) {
    super(message)
    this.status = status
    this.code = code
  }
}

/** The real service has no such request, so nobody can have meant to make it. */
export class UnknownRequest extends Refusal {}

/** Brings requests for the real addresses to the service on this port, which may run in another thread. */
export function fetchThrough(port: number): typeof globalThis.fetch {
  return (input, init) => {
    const { host, pathname, search } = new URL(input as string | URL) // our clients never build a Request
    return globalThis.fetch(`http://127.0.0.1:${port}/${host}${pathname}${search}`, init)
  }
}

/** A provider's HTTP services on this machine, with a record of what was asked and with faults at will. */
export abstract class LoopbackService {
  readonly requests: SeenRequest[] = []
  /** What the real service would not have understood. It fails the test that asked, when the service closes. */
  readonly unknownRequests: string[] = []
  /** Asked about every request. */
  fault: (request: SeenRequest) => Fault | null = () => null
  /** What every path of the real service starts with. */
  readonly #root: string
  /** It closes no idle connection: on a busy machine a client would take that one up just then, and see a fault. */
  readonly #server = createServer({ keepAliveTimeout: 0 }, (request, response) => void this.#serve(request, response))

  protected constructor(root: string) {
    this.#root = root
  }

  /** May throw a `Refusal`. */
  protected abstract answer(request: SeenRequest, url: URL, body: Buffer): ServiceAnswer

  protected abstract refusalBody(refusal: Refusal): unknown

  /** What the service's answers are dated with. */
  protected now(): Date {
    return new Date()
  }

  protected async listen(): Promise<void> {
    this.#server.listen(0, '127.0.0.1')
    await once(this.#server, 'listening')
  }

  async close(): Promise<void> {
    this.#server.closeAllConnections()
    this.#server.close()
    await once(this.#server, 'close')
    if (this.unknownRequests.length > 0) {
      throw new Error(`The real service knows no such request:\n${this.unknownRequests.join('\n')}`)
    }
  }

  get port(): number {
    return (this.#server.address() as AddressInfo).port
  }

  /** Takes requests for the real addresses. */
  readonly fetch: typeof globalThis.fetch = (input, init) => fetchThrough(this.port)(input, init)

  async #serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const url = new URL(`https:/${request.url}`)
    const path = url.pathname.startsWith(`${this.#root}/`) ? url.pathname.slice(this.#root.length) : url.pathname
    const seen: SeenRequest = {
      number: this.requests.length + 1,
      method: request.method ?? '',
      host: url.host,
      path: path + url.search,
      headers: request.headers,
    }
    this.requests.push(seen)
    const fault = this.fault(seen)
    const body = await buffer(request)
    if (fault === 'silence') return
    if (fault === 'no answer') return void request.socket.destroy()
    response.setHeader('Date', this.now().toUTCString())
    if (fault !== null && typeof fault === 'object' && 'page' in fault) {
      return void response.writeHead(fault.status, { 'Content-Type': 'text/html' }).end(fault.page)
    }
    const answer = this.#answerOrRefusal(seen, url, body, typeof fault === 'object' ? fault : null)
    if (fault === 'answer lost') return void request.socket.destroy()
    if (typeof fault === 'object' && fault?.retryAfter) response.setHeader('Retry-After', fault.retryAfter)
    response.writeHead(answer.status, { 'Content-Type': 'application/json', ...answer.headers })
    const isRaw = typeof answer.body === 'string' || answer.body instanceof Uint8Array
    const content = isRaw || answer.body === undefined ? answer.body : JSON.stringify(answer.body)
    if (fault === 'answer stalls') return void response.write(content?.slice(0, 1) ?? '')
    if (fault === 'answer cut off')
      return void response.write(content?.slice(0, 1) ?? '', () => request.socket.destroy())
    response.end(content)
  }

  #answerOrRefusal(
    request: SeenRequest,
    url: URL,
    body: Buffer,
    fault: { readonly status: number; readonly code?: string } | null,
  ): ServiceAnswer {
    try {
      if (!fault) return this.answer(request, url, body)
      throw new Refusal(fault.status, fault.code ?? 'FaultInjected', 'The service was told to refuse this request.')
    } catch (error) {
      if (error instanceof UnknownRequest) {
        this.unknownRequests.push(`${request.method} ${request.path}: ${error.message}`)
      }
      if (error instanceof Refusal) return { status: error.status, body: this.refusalBody(error) }
      throw error
    }
  }
}
