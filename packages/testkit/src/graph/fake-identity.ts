import { createHash, randomUUID } from 'node:crypto'
import type { Clock } from '@tolvane/core/clock.ts'
import type { FakeMailbox } from './fake-mailbox.ts'
import { type GraphAnswer, Refusal } from './graph-answers.ts'

interface Grant {
  readonly mailbox: FakeMailbox
  readonly scope: string
  readonly clientId: string
}

interface AccessToken {
  readonly mailbox: FakeMailbox
  readonly scope: string
  readonly endsAt: number
}

const MAIL = ['Mail.ReadWrite', 'Mail.Send', 'MailboxSettings.Read'].map(
  (scope) => `https://graph.microsoft.com/${scope}`,
)
const KNOWN_SCOPES = [...MAIL, 'openid', 'profile', 'offline_access']

/** Signs users in, in a browser that answers by itself, and gives out tokens. */
export class FakeIdentity {
  /** Who signs in on the next page. */
  user: FakeMailbox
  /** What the next page says instead of letting the user in, such as "AADSTS65001: …". */
  refusal: string | null = null
  /** The sentence in the browser's tab once the sign-in is over. */
  tab = ''
  /** Under 300 a client asks for a new token before every request, and so notices at once that its grant is gone. */
  tokenSeconds = 3600
  readonly #codes = new Map<string, Grant & { readonly challenge: string; readonly redirectUri: string }>()
  readonly #refreshTokens = new Map<string, Grant>()
  readonly #accessTokens = new Map<string, AccessToken>()
  readonly #clock: Clock

  constructor(user: FakeMailbox, clock: Clock) {
    this.user = user
    this.#clock = clock
  }

  /** Opens the sign-in page, and the user agrees to everything. */
  async browse(page: string): Promise<void> {
    const query = new URL(page).searchParams
    const redirectUri = query.get('redirect_uri') ?? ''
    const answer = new URLSearchParams({ state: query.get('state') ?? '', ...this.#consent(query, redirectUri) })
    const response = await fetch(redirectUri, { method: 'POST', body: answer })
    this.tab = await response.text()
  }

  token(form: URLSearchParams): GraphAnswer {
    const grant = form.get('grant_type') === 'authorization_code' ? this.#redeemCode(form) : this.#renewed(form)
    if (!grant) {
      const error = { error: 'invalid_grant', error_codes: [50173], error_description: GRANT_GONE }
      return { status: 400, body: error }
    }
    const refreshToken = randomUUID()
    this.#refreshTokens.set(refreshToken, grant)
    return {
      status: 200,
      body: {
        token_type: 'Bearer',
        scope: grant.scope,
        expires_in: this.tokenSeconds,
        access_token: this.accessToken(grant.mailbox, grant.scope),
        refresh_token: refreshToken,
        id_token: idToken(grant),
        client_info: clientInfo(grant.mailbox),
      },
    }
  }

  /** A token for a test that needs no sign-in. */
  accessToken(mailbox = this.user, scope = MAIL.join(' ')): string {
    const token = `at-${randomUUID()}`
    const endsAt = this.#clock.now().getTime() + this.tokenSeconds * 1000
    this.#accessTokens.set(token, { mailbox, scope, endsAt })
    return token
  }

  /** Every access token given out so far is refused from now on, though it should still be good and the grant is. */
  spoilAccessTokens(): void {
    this.#accessTokens.clear()
  }

  /** The user, or an administrator, takes back what was granted. */
  revoke(mailbox = this.user): void {
    for (const [token, grant] of this.#refreshTokens) {
      if (grant.mailbox === mailbox) this.#refreshTokens.delete(token)
    }
  }

  mailboxOf(authorization: string | undefined): FakeMailbox | null {
    return this.#tokenOf(authorization)?.mailbox ?? null
  }

  checkScope(authorization: string, method: string, segments: readonly string[]): void {
    const needed = neededScope(method, segments)
    if (this.#tokenOf(authorization)?.scope.split(' ').includes(`https://graph.microsoft.com/${needed}`)) return
    throw new Refusal(403, 'ErrorAccessDenied', 'Access is denied. Check credentials and try again.')
  }

  #tokenOf(authorization: string | undefined): AccessToken | null {
    const token = this.#accessTokens.get(authorization?.replace(/^Bearer /, '') ?? '')
    return token && token.endsAt > this.#clock.now().getTime() ? token : null
  }

  #consent(query: URLSearchParams, redirectUri: string): Record<string, string> {
    const refusal = this.refusal ?? problemWith(query, redirectUri)
    if (refusal !== null) return { error: 'access_denied', error_description: refusal }
    const code = randomUUID()
    this.#codes.set(code, {
      mailbox: this.user,
      scope: query.get('scope') ?? '',
      clientId: query.get('client_id') ?? '',
      challenge: query.get('code_challenge') ?? '',
      redirectUri,
    })
    return { code, client_info: clientInfo(this.user) }
  }

  #redeemCode(form: URLSearchParams): Grant | undefined {
    const code = this.#codes.get(form.get('code') ?? '')
    this.#codes.delete(form.get('code') ?? '')
    const challenge = createHash('sha256')
      .update(form.get('code_verifier') ?? '')
      .digest('base64url')
    return code?.challenge === challenge && code.redirectUri === form.get('redirect_uri') ? code : undefined
  }

  #renewed(form: URLSearchParams): Grant | undefined {
    return this.#refreshTokens.get(form.get('refresh_token') ?? '')
  }
}

/** What a registration with our README's steps turns down. */
function problemWith(query: URLSearchParams, redirectUri: string): string | null {
  const unknown = query
    .get('scope')
    ?.split(' ')
    .find((scope) => !KNOWN_SCOPES.includes(scope))
  if (unknown) return `AADSTS70011: The provided value for the input parameter 'scope' is not valid: ${unknown}`
  // Of an address on this machine, the port is not compared.
  if (!/^http:\/\/localhost(:\d+)?$/.test(redirectUri))
    return `AADSTS50011: The redirect URI '${redirectUri}' does not match.`
  return null
}

function neededScope(method: string, segments: readonly string[]): string {
  if (segments.length === 1) return 'User.Read'
  return method === 'POST' && segments.at(-1) === 'send' ? 'Mail.Send' : 'Mail.ReadWrite'
}

const GRANT_GONE = 'AADSTS50173: The provided grant has expired due to it being revoked, a fresh auth token is needed.'

function clientInfo({ homeAccountId }: FakeMailbox): string {
  const [uid, utid] = homeAccountId.split('.')
  return encoded({ uid, utid })
}

function idToken({ mailbox, clientId }: Grant): string {
  const [oid, tid] = mailbox.homeAccountId.split('.')
  const now = Math.floor(Date.now() / 1000)
  const claims = {
    ver: '2.0',
    iss: `https://login.microsoftonline.com/${tid}/v2.0`,
    aud: clientId,
    sub: oid,
    oid,
    tid,
    iat: now,
    exp: now + 3600,
    name: mailbox.name,
    preferred_username: mailbox.address,
  }
  return `${encoded({ typ: 'JWT', alg: 'RS256' })}.${encoded(claims)}.${encoded('signature')}`
}

const encoded = (value: unknown) => Buffer.from(JSON.stringify(value)).toString('base64url')
