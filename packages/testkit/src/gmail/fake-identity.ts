import { createHash, randomUUID } from 'node:crypto'
import { type Clock, systemClock } from '@tolvane/core/clock.ts'
import type { ServiceAnswer } from '../loopback-service.ts'
import type { FakeMailbox } from './fake-mailbox.ts'

export interface Grant {
  readonly mailbox: FakeMailbox
  readonly scope: string
}

const WEEK_MS = 7 * 86_400_000
const MODIFY_SCOPE = 'https://www.googleapis.com/auth/gmail.modify'

/** Signs users in, in a browser that answers by itself, and gives out tokens. */
export class FakeIdentity {
  /** Who signs in on the next page. */
  user: FakeMailbox
  /** What the next page says instead of letting the user in, such as "access_denied". */
  refusal: string | null = null
  /** What the browser's tab shows once the sign-in is over. */
  tab: Promise<string> = Promise.resolve('')
  tokenSeconds = 3600
  /** Every renewal gives a new refresh token and ends the one before. */
  rotates = false
  /** The Google Cloud project was never published. What it granted ends after a week. */
  isTesting = false
  /** After so many requests a token is refused though it has not ended, as Google does now and then. */
  usesOfToken = Number.POSITIVE_INFINITY
  #tabCloser = new AbortController()
  readonly #codes = new Map<string, Grant & { readonly challenge: string; readonly redirectUri: string }>()
  readonly #refreshTokens = new Map<string, Grant & { readonly grantedAt: number }>()
  readonly #accessTokens = new Map<string, Grant & { readonly endsAt: number; uses: number }>()
  readonly #clock: Clock

  constructor(user: FakeMailbox, clock = systemClock) {
    this.user = user
    this.#clock = clock
  }

  /** Opens the sign-in page, and the user agrees to everything. The tab goes on by itself, as in a real browser. */
  async browse(page: string): Promise<void> {
    const query = new URL(page).searchParams
    const answer = new URLSearchParams({ state: query.get('state') ?? '', ...this.#consent(query) })
    const { signal } = this.#tabCloser
    this.tab = fetch(`${query.get('redirect_uri')}?${answer}`, { signal }).then((response) => response.text())
    this.tab.catch(() => {}) // a test that ends early leaves the tab behind
  }

  /** The user doesn't wait for the end of the sign-in. */
  closeTab(): void {
    this.#tabCloser.abort()
    this.#tabCloser = new AbortController()
  }

  token(form: URLSearchParams): ServiceAnswer {
    if (!form.get('client_id') || !form.get('client_secret')) return refused(401, 'invalid_client')
    const isFirst = form.get('grant_type') === 'authorization_code'
    const grant = isFirst ? this.#redeemCode(form) : this.#renewed(form)
    if (!grant) return refused(400, 'invalid_grant')
    const body = {
      access_token: this.accessToken(grant.mailbox, grant.scope),
      expires_in: this.tokenSeconds,
      scope: grant.scope,
      token_type: 'Bearer',
    }
    if (!isFirst && !this.rotates) return { status: 200, body }
    const refreshToken = `1//${randomUUID()}`
    this.#refreshTokens.set(refreshToken, { grantedAt: this.#now(), ...grant })
    return { status: 200, body: { ...body, refresh_token: refreshToken } }
  }

  /** A token for a test that needs no sign-in. */
  accessToken(mailbox = this.user, scope = MODIFY_SCOPE): string {
    const token = `ya29.${randomUUID()}`
    this.#accessTokens.set(token, { mailbox, scope, endsAt: this.#now() + this.tokenSeconds * 1000, uses: 0 })
    return token
  }

  /** The user takes back what was granted. */
  revoke(mailbox = this.user): void {
    for (const tokens of [this.#refreshTokens, this.#accessTokens]) {
      for (const [token, grant] of tokens) if (grant.mailbox === mailbox) tokens.delete(token)
    }
  }

  grantOf(authorization: string | undefined): Grant | null {
    const token = this.#accessTokens.get(authorization?.replace(/^Bearer /, '') ?? '')
    if (!token || token.endsAt <= this.#now() || token.uses >= this.usesOfToken) return null
    token.uses++
    return token
  }

  mailboxOf(authorization: string | undefined): FakeMailbox | null {
    return this.grantOf(authorization)?.mailbox ?? null
  }

  #consent(query: URLSearchParams): Record<string, string> {
    if (this.refusal !== null) return { error: this.refusal }
    const code = `4/${randomUUID()}`
    this.#codes.set(code, {
      mailbox: this.user,
      scope: query.get('scope') ?? '',
      challenge: query.get('code_challenge') ?? '',
      redirectUri: query.get('redirect_uri') ?? '',
    })
    return { code, scope: query.get('scope') ?? '' }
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
    const token = form.get('refresh_token') ?? ''
    const grant = this.#refreshTokens.get(token)
    if (this.rotates) this.#refreshTokens.delete(token)
    const isOver = this.isTesting && grant !== undefined && grant.grantedAt <= this.#now() - WEEK_MS
    return isOver ? undefined : grant
  }

  #now(): number {
    return this.#clock.now().getTime()
  }
}

function refused(status: number, error: string): ServiceAnswer {
  return { status, body: { error, error_description: 'Bad Request' } }
}
