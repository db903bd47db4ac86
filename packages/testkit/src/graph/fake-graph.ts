import { type Fault, LoopbackService, type SeenRequest } from '../loopback-service.ts'
import { FakeIdentity } from './fake-identity.ts'
import { FakeMailbox } from './fake-mailbox.ts'
import { type GraphAnswer, Refusal } from './graph-answers.ts'
import { GraphApi } from './graph-api.ts'

export type { Fault, SeenRequest }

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
export class FakeGraph extends LoopbackService {
  readonly mailbox: FakeMailbox
  readonly identity: FakeIdentity
  readonly #apis = new Map<FakeMailbox, GraphApi>()

  private constructor() {
    super('/v1.0')
    this.mailbox = this.addMailbox('ana@example.com', 'Ana Lindqvist')
    this.identity = new FakeIdentity(this.mailbox)
  }

  static async start(): Promise<FakeGraph> {
    const graph = new FakeGraph()
    await graph.listen()
    return graph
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

  protected answer(request: SeenRequest, url: URL, body: Buffer): GraphAnswer {
    if (url.host === SIGN_IN_HOST) return this.identity.token(new URLSearchParams(body.toString()))
    if (url.host === UPLOAD_HOST) return this.#upload(request, url, body)
    if (url.host === GRAPH_HOST) return this.#graph(request, url, body)
    return { status: 502 }
  }

  protected refusalBody({ code, message }: Refusal): unknown {
    return { error: { code, message, innerError: { 'request-id': crypto.randomUUID() } } }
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
