import { randomBytes } from 'node:crypto'
import { failureText } from '@tolvane/core/failure-text.ts'
import { loopbackPortFree } from '@tolvane/core/loopback-port.ts'
import { NotSignedInError, RedirectPortBusyError } from '@tolvane/core/mail-errors.ts'
import type { SecretStore } from '@tolvane/core/secret-store.ts'
import { parseStored } from '@tolvane/core/stored-json.ts'
import { takingTurns } from '@tolvane/core/taking-turns.ts'
import { GmailClient } from './gmail-client.ts'
import { GmailError } from './gmail-error.ts'
import { effectiveGmailScopes, gmailScopesCanModify, scopesFromString } from './gmail-scopes.ts'
import { type GoogleTokens, googleIdentity, type IdentityClient, type IdentityOptions } from './identity-client.ts'
import { SignInCallback } from './sign-in-callback.ts'

export interface GmailAuthConfig extends IdentityOptions {
  readonly redirectPort?: number
  readonly store: SecretStore
  readonly openBrowser: (url: string) => Promise<void>
  /** How long the browser may take. */
  readonly timeoutMs?: number
}

/** What is stored of a grant: Google's answer as it came, and what we add. */
interface GoogleTokenRecord extends GoogleTokens {
  readonly granted_scopes?: readonly string[]
  readonly email?: string
}

/** One grant while it lasts. A sign-in or sign-out puts another in its place. */
interface Grant {
  record?: GoogleTokenRecord
  renewal?: Promise<string>
  /** The mailbox that it is for. */
  email?: string
}

const EXPIRY_MARGIN_MS = 60_000

/** By their ports: sign-ins that wait for the browser, also those of clients that have been replaced since. */
const waiting = new Map<number, SignInCallback>()

/** Signs the user in to a Gmail mailbox and gives out access tokens for it. One mailbox at a time. */
export class GmailAuth {
  readonly redirectUri: string
  readonly #config: GmailAuthConfig
  readonly #port: number
  readonly #identity: IdentityClient
  /** For changes of the grant. Each goes into the store as well, and the last one has to be the last one there. */
  readonly #inTurn = takingTurns()
  #grant: Grant = {}

  constructor(config: GmailAuthConfig, identity?: IdentityClient) {
    this.#config = config
    this.#port = config.redirectPort ?? 8401
    this.redirectUri = `http://127.0.0.1:${this.#port}`
    this.#identity = identity ?? googleIdentity(config, this.redirectUri)
  }

  async signIn(): Promise<{ email: string }> {
    const { openBrowser, timeoutMs = 300_000 } = this.#config
    const place = { port: this.#port, redirectUri: this.redirectUri }
    await waiting.get(this.#port)?.end(new Error('Another sign-in was started in place of this one.'))
    if (!(await loopbackPortFree(this.#port))) throw new RedirectPortBusyError(place.port, place.redirectUri)
    const state = randomBytes(32).toString('base64url')
    const { url, codeVerifier } = await this.#identity.consentPage(state)
    const callback = await SignInCallback.listen({ ...place, state, timeoutMs })
    waiting.set(this.#port, callback)
    try {
      await openBrowser(url)
      const email = await this.#connect(await this.#identity.redeem(await callback.code, codeVerifier))
      await callback.end()
      return { email }
    } catch (error) {
      await callback.end(error)
      throw error
    }
  }

  /**
   * With an address, a token of that mailbox alone: another one's would read and send that one's mail. After Google has
   * refused a token, although it should still be good, this gives another one.
   */
  async accessToken(mailbox?: string, refused?: string): Promise<string> {
    const grant = this.#grant
    const token = stillUsable(grant.record, refused) ?? (await this.#renewed(grant, refused))
    if (!mailbox) return token
    // An older grant may not say whose it is: a sign-in to another mailbox may have left it when it failed.
    grant.email ??= grant.record?.email ?? (await this.#profileEmail(token))
    if (grant.email.toLowerCase() !== mailbox.toLowerCase()) throw new NotSignedInError('google')
    return token
  }

  /** The mailbox of the stored grant. */
  async connectedEmail(): Promise<string | null> {
    return (await this.#load())?.email ?? null
  }

  async canSend(): Promise<boolean> {
    return gmailScopesCanModify(await this.#grantedScopes())
  }

  async canModify(): Promise<boolean> {
    return gmailScopesCanModify(await this.#grantedScopes())
  }

  /** Forgets the grant. Google still lists it. */
  signOut(): Promise<void> {
    return this.#inTurn(async () => {
      await this.#config.store.clear()
      this.#grant = {}
    })
  }

  /** Nothing changes before all is known, so that a failed sign-in leaves the connected mailbox as it was. */
  async #connect(tokens: GoogleTokens): Promise<string> {
    if (!tokens.refresh_token) {
      throw new Error(
        'Google returned no refresh token, so the connection could not survive a restart. Revoke TolvaneMail at https://myaccount.google.com/permissions and connect again.',
      )
    }
    const email = await this.#profileEmail(tokens.access_token)
    const record = { ...tokens, granted_scopes: effectiveGmailScopes(tokens.scope), email }
    await this.#inTurn(async () => {
      await this.#save(record)
      this.#grant = { record }
    })
    return email
  }

  async #profileEmail(accessToken: string): Promise<string> {
    const client = new GmailClient({ token: async () => accessToken, fetch: this.#config.fetch })
    const profile = await client.get<{ emailAddress?: string }>('/profile')
    if (!profile?.emailAddress) throw new Error('Google returned a profile with no address.')
    return profile.emailAddress
  }

  /** One exchange serves everybody who asks meanwhile. */
  #renewed(grant: Grant, refused: string | undefined): Promise<string> {
    grant.renewal ??= this.#refresh(grant, refused).finally(() => {
      grant.renewal = undefined
    })
    return grant.renewal
  }

  async #refresh(grant: Grant, refused: string | undefined): Promise<string> {
    const record = grant.record ?? (await this.#load())
    if (!record?.refresh_token) throw new NotSignedInError('google')
    const usable = stillUsable(record, refused)
    if (usable) {
      grant.record = record
      return usable
    }
    const issued = await this.#identity.renew(record.refresh_token).catch((error: unknown) => {
      throw new NotSignedInError('google', error, adviceOn(error))
    })
    await this.#inTurn(async () => {
      // Signed out meanwhile, or in to another mailbox, perhaps with other client ids: these tokens must not come back.
      const stored = await this.#load()
      if (grant !== this.#grant || stored?.refresh_token !== record.refresh_token) throw new NotSignedInError('google')
      grant.record = { ...record, ...issued }
      await this.#save(grant.record)
    })
    return issued.access_token
  }

  async #grantedScopes(): Promise<readonly string[]> {
    const record = this.#grant.record ?? (await this.#load())
    return record?.granted_scopes ?? scopesFromString(record?.scope)
  }

  /** A record that can't be read counts as none: the user signs in again. */
  async #load(): Promise<GoogleTokenRecord | null> {
    return parseStored((await this.#config.store.read()) ?? '') as GoogleTokenRecord | null
  }

  #save(record: GoogleTokenRecord): Promise<void> {
    return this.#config.store.write(JSON.stringify(record))
  }
}

/** The record's access token, unless it was refused, is about to end or may have ended already. */
function stillUsable(record: GoogleTokenRecord | undefined, refused?: string): string | undefined {
  const isUsable = (record?.expiry_date ?? 0) - EXPIRY_MARGIN_MS > Date.now()
  return isUsable && record?.access_token !== refused ? record?.access_token : undefined
}

/** Names the setting to change where we know it. Any other text passes as it is. */
export function explainGoogleAuthError(error: unknown): string {
  const text = failureText(error)
  const advice = adviceOn(error)
  return advice ? `${advice} (${text})` : text
}

function adviceOn(error: unknown): string | undefined {
  const text = failureText(error)
  const reason = error instanceof GmailError ? error.reason : undefined
  return ADVICE.find(({ when }) => when.test(`${text} ${reason}`))?.say
}

const ADVICE = [
  {
    when: /redirect_uri_mismatch/,
    say: 'Google rejected the redirect. The OAuth client must be of type "Desktop app" — a "Web application" client requires every redirect URI to be registered and will refuse a loopback port. Create a Desktop app client and use its ids.',
  },
  {
    when: /invalid_client/,
    say: 'Google did not recognise the client id or secret. Both come from the same OAuth client in the Google Cloud console — check TOLVANE_GOOGLE_CLIENT_ID and TOLVANE_GOOGLE_CLIENT_SECRET.',
  },
  {
    when: /access_denied/,
    say: 'Consent was declined in the browser. If the app is still in Testing, your own address also has to be listed under Test users on the consent screen, or Google refuses before it asks.',
  },
  {
    when: /invalid_grant/,
    say: 'Google no longer accepts this sign-in. If the app is still in Testing, every sign-in ends after seven days: publish it in the Google Cloud console, under Audience, and connect Gmail again.',
  },
  {
    when: /failedPrecondition|Mail service not enabled/,
    say: 'This Google account has no Gmail mailbox. Sign in with one that has.',
  },
  {
    when: /insufficientPermissions/,
    say: 'Google did not give access to your mail. Connect Gmail again, and tick the box for it on the page that Google shows.',
  },
  {
    when: /accessNotConfigured|has not been used in project/,
    say: 'The Gmail API is not enabled on this Google Cloud project. Enable it under APIs & Services → Library → Gmail API.',
  },
]
