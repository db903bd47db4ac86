import { type Clock, systemClock } from '@tolvane/core/clock.ts'
import { type Fault, fetchThrough, LoopbackService, type SeenRequest } from '../loopback-service.ts'
import { knownRequest } from './contract.ts'
import { FakeIdentity } from './fake-identity.ts'
import { FakeMailbox } from './fake-mailbox.ts'
import { type GraphAnswer, Refusal } from './graph-answers.ts'
import { GraphApi } from './graph-api.ts'
import { MailboxLoad } from './mailbox-load.ts'

export type { Fault, SeenRequest }

const GRAPH_HOST = 'graph.microsoft.com'
const SIGN_IN_HOST = 'login.microsoftonline.com'
const UPLOAD_HOST = 'outlook.office.com'
/** On requests that came while there were too many: for how many seconds to stay away. */
const TOO_MANY = 'x-too-many'

interface Served {
  readonly api: GraphApi
  readonly load: MailboxLoad
}

/**
 * Microsoft Graph and its sign-in, on this machine. Give the application `fetch` and `openBrowser` in place of the real
 * ones; it then signs in, reads and sends as it always does. It knows no request but those of the published contract.
 *
 *     const graph = await FakeGraph.start()
 *     graph.mailbox.add({ subject: 'Invoice 4711', html: '<p>Due on Friday.</p>' })
 *     graph.fault = (request) => (request.number === 3 ? { status: 503 } : null)
 *     await graph.close()
 */
export class FakeGraph extends LoopbackService {
  readonly mailbox: FakeMailbox
  readonly identity: FakeIdentity
  /** On some days lists end with a link to an empty page, which gives the same link again. */
  hasEndlessLinks = false
  readonly #clock: Clock
  readonly #served = new Map<FakeMailbox, Served>()

  private constructor(clock: Clock) {
    super('/v1.0')
    this.#clock = clock
    this.mailbox = this.addMailbox('ana@example.com', 'Ana Lindqvist')
    this.identity = new FakeIdentity(this.mailbox, clock)
  }

  /** All times that it counts come from the clock. */
  static async start({ clock = systemClock }: { readonly clock?: Clock } = {}): Promise<FakeGraph> {
    const graph = new FakeGraph(clock)
    await graph.listen()
    return graph
  }

  /** Another user's. Set `identity.user` to sign in to it. */
  addMailbox(address: string, name: string): FakeMailbox {
    const mailbox = new FakeMailbox(address, name, this.#clock)
    this.#served.set(mailbox, { api: new GraphApi(mailbox, this.#clock), load: new MailboxLoad(this.#clock) })
    return mailbox
  }

  /** Every delta link given out so far is refused from now on. */
  expireCursors(): void {
    for (const { api } of this.#served.values()) api.feed.expire()
  }

  /** How many requests were refused because there were too many. */
  get refusedForRate(): number {
    return [...this.#served.values()].reduce((sum, { load }) => sum + load.refusals, 0)
  }

  readonly openBrowser = (url: string): Promise<void> => this.identity.browse(url)

  protected override now(): Date {
    return this.#clock.now()
  }

  /** Counts here what is under way: the other side can't tell what was sent at the same time. */
  override readonly fetch: typeof globalThis.fetch = async (input, init) => {
    const headers = new Headers(init?.headers)
    const isForMailbox = new URL(String(input)).host === GRAPH_HOST
    const load = isForMailbox ? this.#servedFor(headers.get('authorization'))?.load : undefined
    const seconds = load?.begin() ?? 0
    if (seconds > 0) headers.set(TOO_MANY, String(seconds))
    try {
      return await fetchThrough(this.port)(input, { ...init, headers })
    } finally {
      load?.end()
    }
  }

  protected answer(request: SeenRequest, url: URL, body: Buffer): GraphAnswer {
    if (url.host === SIGN_IN_HOST) return this.identity.token(new URLSearchParams(body.toString()))
    if (url.host === UPLOAD_HOST) return this.#upload(request, url, body)
    if (url.host === GRAPH_HOST) return this.#graph(request, url, body)
    return { status: 502 }
  }

  protected refusalBody({ code, message }: Refusal): unknown {
    const innerError = { date: this.#clock.now().toISOString().slice(0, 19), 'request-id': crypto.randomUUID() }
    return { error: { code, message, innerError } }
  }

  #servedFor(authorization: unknown): Served | undefined {
    const mailbox = this.identity.mailboxOf(String(authorization))
    return mailbox ? this.#served.get(mailbox) : undefined
  }

  #graph({ method, headers }: SeenRequest, url: URL, body: Buffer): GraphAnswer {
    const api = this.#servedFor(headers.authorization)?.api
    if (!api) throw new Refusal(401, 'InvalidAuthenticationToken', 'Access token has expired or is not yet valid.')
    if (headers[TOO_MANY]) {
      const refusal = new Refusal(429, 'ApplicationThrottled', 'Application is over its MailboxConcurrency limit.')
      return { status: 429, headers: { 'Retry-After': String(headers[TOO_MANY]) }, body: this.refusalBody(refusal) }
    }
    const segments = url.pathname.split('/').slice(2).map(decodeURIComponent)
    const known = knownRequest(method, segments, url.searchParams, body.length > 0 ? JSON.parse(body.toString()) : null)
    this.identity.checkScope(String(headers.authorization), method, segments)
    const { hasEndlessLinks } = this
    return api.answer({ ...known, method, url, segments, prefer: String(headers.prefer ?? ''), hasEndlessLinks })
  }

  /** The address itself is the permission, and a token beside it is an error. */
  #upload({ headers }: SeenRequest, url: URL, body: Buffer): GraphAnswer {
    if (headers.authorization) throw new Refusal(401, 'InvalidAudience', 'An upload takes no access token.')
    const token = url.searchParams.get('authtoken') ?? ''
    for (const { api } of this.#served.values()) {
      const answer = api.drafts.upload(token, String(headers['content-range']), body)
      if (answer) return answer
    }
    throw new Refusal(404, 'ErrorItemNotFound', 'The upload session was not found.')
  }
}
