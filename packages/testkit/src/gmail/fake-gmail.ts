import { type Clock, systemClock } from '@tolvane/core/clock.ts'
import { type Fault, LoopbackService, Refusal, type SeenRequest, type ServiceAnswer } from '../loopback-service.ts'
import { checkScope, knownCall, TooLarge } from './contract.ts'
import { FakeIdentity } from './fake-identity.ts'
import { FakeMailbox } from './fake-mailbox.ts'
import { readFields, selected } from './fields.ts'
import { GmailApi } from './gmail-api.ts'
import { UserUnits } from './user-units.ts'

export type { Fault, SeenRequest }

const GMAIL_HOST = 'gmail.googleapis.com'
const TOKEN_HOST = 'oauth2.googleapis.com'
const ROOT = '/gmail/v1/users/me'

interface User {
  readonly api: GmailApi
  readonly units: UserUnits
}

/**
 * Gmail and Google's sign-in, on this machine. It answers what the makers' own description knows (`contract.json`), and
 * any other request fails the test. Give the application `fetch` and `openBrowser` in place of the real ones;
 * it then signs in, reads and sends as it always does.
 *
 *     const gmail = await FakeGmail.start()
 *     gmail.mailbox.add({ subject: 'Invoice 4711', html: '<p>Due on Friday.</p>' })
 *     gmail.fault = (request) => (request.number === 3 ? { status: 503 } : null)
 *     await gmail.close()
 *
 * With a clock that the application has too, each user has so many units a minute, as the real ones do.
 */
export class FakeGmail extends LoopbackService {
  readonly mailbox: FakeMailbox
  readonly identity: FakeIdentity
  /** What a user may ask for in any minute. */
  unitsAMinute: number
  readonly #clock: Clock
  readonly #users = new Map<FakeMailbox, User>()

  private constructor(clock?: Clock) {
    super(ROOT)
    this.#clock = clock ?? systemClock
    this.unitsAMinute = clock ? 6000 : Number.POSITIVE_INFINITY
    this.mailbox = this.addMailbox('ana@example.com', 'Ana Lindqvist')
    this.identity = new FakeIdentity(this.mailbox, this.#clock)
  }

  static async start(clock?: Clock): Promise<FakeGmail> {
    const gmail = new FakeGmail(clock)
    await gmail.listen()
    return gmail
  }

  /** Another user's. Set `identity.user` to sign in to it. */
  addMailbox(address: string, name: string): FakeMailbox {
    const mailbox = new FakeMailbox(address, name, this.#clock)
    this.#users.set(mailbox, { api: new GmailApi(mailbox, () => this.#clock.now().getTime()), units: new UserUnits() })
    return mailbox
  }

  /** How often the user was turned away for asking too much. */
  get turnedAway(): number {
    return this.#users.get(this.mailbox)?.units.refusals ?? 0
  }

  /** Every history id given out so far is refused from now on. */
  expireCursors(): void {
    for (const mailbox of this.#users.keys()) mailbox.forgetHistory()
  }

  readonly openBrowser = (url: string): Promise<void> => this.identity.browse(url)

  protected answer(request: SeenRequest, url: URL, body: Buffer): ServiceAnswer {
    if (url.host === TOKEN_HOST) return this.identity.token(new URLSearchParams(body.toString()))
    if (url.host === GMAIL_HOST) return this.#gmail(request, url, body)
    return { status: 502 }
  }

  protected refusalBody({ status, code, message }: Refusal): unknown {
    const errors = [{ message, domain: 'global', reason: code }]
    return { error: { code: status, message, status: STATUS_NAMES[status] ?? 'INTERNAL', errors } }
  }

  protected override now(): Date {
    return this.#clock.now()
  }

  #gmail({ method, headers }: SeenRequest, url: URL, body: Buffer): ServiceAnswer {
    try {
      const call = knownCall(method, url, body, String(headers['content-type']))
      const grant = this.identity.grantOf(headers.authorization as string | undefined)
      const user = grant && this.#users.get(grant.mailbox)
      if (!user) throw new Refusal(401, 'authError', 'Request had invalid authentication credentials.')
      checkScope(call.operation, grant.scope)
      user.units.charge(call.operation, this.unitsAMinute, this.now().getTime())
      const answer = user.api.answer(call)
      const fields = call.query.get('fields')
      return answer
        ? { status: 200, body: selected(answer, fields === null ? null : readFields(fields)) }
        : { status: 204 }
    } catch (error) {
      if (!(error instanceof TooLarge)) throw error
      return {
        status: 400,
        headers: { 'Content-Type': 'text/html' },
        body: '<title>Error 400 (Bad Request)!!1</title>',
      }
    }
  }
}

const STATUS_NAMES: Readonly<Record<number, string>> = {
  400: 'INVALID_ARGUMENT',
  401: 'UNAUTHENTICATED',
  403: 'PERMISSION_DENIED',
  404: 'NOT_FOUND',
  409: 'ALREADY_EXISTS',
  429: 'RESOURCE_EXHAUSTED',
}
