import { type Fault, LoopbackService, Refusal, type SeenRequest, type ServiceAnswer } from '../loopback-service.ts'
import { FakeIdentity } from './fake-identity.ts'
import { FakeMailbox } from './fake-mailbox.ts'
import { GmailApi } from './gmail-api.ts'

export type { Fault, SeenRequest }

const GMAIL_HOST = 'gmail.googleapis.com'
const TOKEN_HOST = 'oauth2.googleapis.com'
const ROOT = '/gmail/v1/users/me'

/**
 * Gmail and Google's sign-in, on this machine. Give the application `fetch` and `openBrowser` in place of the real ones;
 * it then signs in, reads and sends as it always does.
 *
 *     const gmail = await FakeGmail.start()
 *     gmail.mailbox.add({ subject: 'Invoice 4711', html: '<p>Due on Friday.</p>' })
 *     gmail.fault = (request) => (request.number === 3 ? { status: 503 } : null)
 *     await gmail.close()
 */
export class FakeGmail extends LoopbackService {
  readonly mailbox: FakeMailbox
  readonly identity: FakeIdentity
  readonly #apis = new Map<FakeMailbox, GmailApi>()

  private constructor() {
    super(ROOT)
    this.mailbox = this.addMailbox('ana@example.com', 'Ana Lindqvist')
    this.identity = new FakeIdentity(this.mailbox)
  }

  static async start(): Promise<FakeGmail> {
    const gmail = new FakeGmail()
    await gmail.listen()
    return gmail
  }

  /** Another user's. Set `identity.user` to sign in to it. */
  addMailbox(address: string, name: string): FakeMailbox {
    const mailbox = new FakeMailbox(address, name)
    this.#apis.set(mailbox, new GmailApi(mailbox))
    return mailbox
  }

  /** Every history id given out so far is refused from now on. */
  expireCursors(): void {
    for (const mailbox of this.#apis.keys()) mailbox.forgetHistory()
  }

  readonly openBrowser = (url: string): Promise<void> => this.identity.browse(url)

  protected answer(request: SeenRequest, url: URL, body: Buffer): ServiceAnswer {
    if (url.host === TOKEN_HOST) return this.identity.token(new URLSearchParams(body.toString()))
    if (url.host === GMAIL_HOST) return this.#gmail(request, url, body)
    return { status: 502 }
  }

  protected refusalBody({ status, code, message }: Refusal): unknown {
    return { error: { code: status, message, errors: [{ message, domain: 'global', reason: code }] } }
  }

  #gmail({ method, headers }: SeenRequest, url: URL, body: Buffer): ServiceAnswer {
    const grant = this.identity.grantOf(headers.authorization as string | undefined)
    const api = grant && this.#apis.get(grant.mailbox)
    if (!api) throw new Refusal(401, 'authError', 'Request had invalid authentication credentials.')
    const segments = url.pathname
      .slice(ROOT.length + 1)
      .split('/')
      .map(decodeURIComponent)
    if (!isAllowed(grant.scope, method, segments)) {
      throw new Refusal(403, 'insufficientPermissions', 'Request had insufficient authentication scopes.')
    }
    return api.answer({
      method,
      segments,
      query: url.searchParams,
      body: body.length > 0 ? JSON.parse(body.toString()) : {},
    })
  }
}

/** What each scope is good for. */
function isAllowed(scope: string, method: string, segments: readonly string[]): boolean {
  const granted = scope.split(' ').map((each) => each.replace('https://www.googleapis.com/auth/gmail.', ''))
  const isSend = segments.join('/') === 'messages/send'
  const sufficient = isSend ? ['modify', 'compose', 'send'] : method === 'GET' ? ['modify', 'readonly'] : ['modify']
  return sufficient.some((each) => granted.includes(each))
}
