import { setTimeout } from 'node:timers/promises'
import { type Clock, systemClock } from '@tolvane/core/clock.ts'
import { failureText } from '@tolvane/core/failure-text.ts'
import { loopbackPortFree } from '@tolvane/core/loopback-port.ts'
import { NotSignedInError, RedirectPortBusyError } from '@tolvane/core/mail-errors.ts'
import {
  type AccountReference,
  type IdentityClient,
  type IdentityOptions,
  microsoftIdentity,
  TokensNotStoredError,
} from './identity-client.ts'

export const MAIL_SCOPES = ['Mail.ReadWrite', 'Mail.Send', 'MailboxSettings.Read'].map(
  (scope) => `https://graph.microsoft.com/${scope}`,
)

export interface GraphAuthConfig extends IdentityOptions {
  readonly redirectPort?: number
  readonly openBrowser: (url: string) => Promise<void>
  readonly clock?: Clock
}

/** How long the browser may take. */
const SIGN_IN_MS = 300_000

/**
 * The sign-in that waits for the browser, and so keeps the port. There is no sign when the user closes the tab, and new
 * client ids come with another `GraphAuth`: whoever begins a sign-in ends this one.
 */
let waiting: { readonly end: AbortController; readonly ended: Promise<unknown> } | null = null

/** Signs the user in to a Microsoft mailbox and gives out access tokens for it. */
export class GraphAuth {
  readonly #config: GraphAuthConfig
  readonly #identity: IdentityClient

  constructor(config: GraphAuthConfig, identity = microsoftIdentity(config)) {
    this.#config = config
    this.#identity = identity
  }

  async signIn(): Promise<AccountReference> {
    while (waiting) {
      waiting.end.abort(new Error('Another sign-in was started in place of this one.'))
      await waiting.ended
    }
    const end = new AbortController()
    const timedOut = () => end.abort(new Error('Timed out waiting for the browser to complete sign-in.'))
    const stopClock = (this.#config.clock ?? systemClock).after(SIGN_IN_MS, timedOut)
    const signingIn = this.#signIn(end.signal).finally(() => {
      stopClock()
      waiting = null
    })
    waiting = { end, ended: signingIn.catch(() => {}) }
    return signingIn
  }

  async #signIn(signal: AbortSignal): Promise<AccountReference> {
    const { redirectPort, openBrowser } = this.#config
    // The library would take any other port, and the sign-in page then refuse the redirect as unregistered.
    if (redirectPort && !(await becomesFree(redirectPort))) {
      throw new RedirectPortBusyError(redirectPort, `http://localhost:${redirectPort}`)
    }
    const request = {
      scopes: MAIL_SCOPES,
      openBrowser,
      redirectPort,
      successPage: page('TolvaneMail is connected. You can close this tab.', '#e6e8ec'),
      failurePage: page('Sign-in failed. Close this tab and try again from TolvaneMail.', '#d98a8a'),
      signal,
    }
    const account = await this.#identity.signIn(request).catch((error: unknown) => {
      signal.throwIfAborted()
      throw new Error(explainAuthError(error), { cause: error })
    })
    if (!account) throw new Error('Microsoft returned tokens without an account. Sign in again.')
    return reference(account)
  }

  async accounts(): Promise<AccountReference[]> {
    return (await this.#identity.accounts()).map(reference)
  }

  /**
   * With an id, a token of that account alone: another mailbox's token would read and send that one's mail. After Microsoft
   * has refused a token, although it should still be good, this gives another one.
   */
  async accessToken(homeAccountId?: string, refused?: string): Promise<string> {
    const accounts = await this.#identity.accounts()
    const account = homeAccountId ? accounts.find((each) => each.homeAccountId === homeAccountId) : accounts[0]
    if (!account) throw new NotSignedInError('microsoft')
    try {
      return await this.#identity.accessToken(account, MAIL_SCOPES, refused)
    } catch (error) {
      throw error instanceof TokensNotStoredError ? error : new NotSignedInError('microsoft', error)
    }
  }

  async signOut(homeAccountId: string): Promise<void> {
    const account = (await this.#identity.accounts()).find((each) => each.homeAccountId === homeAccountId)
    if (account) await this.#identity.signOut(account)
    if ((await this.#identity.accounts()).length === 0) await this.#config.store.clear()
  }
}

/** Names the setting to change where we know it. Any other text passes as it is. */
export function explainAuthError(error: unknown): string {
  const text = failureText(error)
  const advice = ADVICE.find(({ when }) => when.test(text))
  return advice ? `${advice.say} (${text})` : text
}

const ADVICE = [
  {
    when: /AADSTS7000218/,
    say: 'The app registration does not allow public client flows, which a desktop app needs. In Entra: your app, Authentication, "Allow public client flows", Yes.',
  },
  {
    when: /AADSTS50011|redirect_uri/i,
    say: 'The redirect URI does not match the registration. It must list http://localhost:8400 under Authentication, platform "Mobile and desktop applications".',
  },
  {
    when: /AADSTS700016|AADSTS90002/,
    say: 'Microsoft could not find that application or tenant. Check TOLVANE_MS_CLIENT_ID and TOLVANE_MS_TENANT_ID in .env against the registration overview.',
  },
  {
    when: /AADSTS65001|AADSTS90094/,
    say: 'Consent was not granted. Either it was declined in the browser, or your tenant requires an administrator to consent to these scopes for you.',
  },
]

/** The library's record holds more than anyone should carry around. */
function reference({ homeAccountId, username, name }: AccountReference): AccountReference {
  return { homeAccountId, username, name }
}

function page(sentence: string, colour: string): string {
  return `<!doctype html><meta charset="utf-8"><title>TolvaneMail</title><body style="margin:0;min-height:100vh;display:grid;place-items:center;background:#14161a;color:${colour};font:16px system-ui,sans-serif">${sentence}</body>`
}

/** The library doesn't wait until the port of the last sign-in is closed, so it can be busy for a moment more. */
async function becomesFree(port: number): Promise<boolean> {
  for (let tries = 1; tries < 10; tries++) {
    if (await loopbackPortFree(port)) return true
    await setTimeout(50)
  }
  return loopbackPortFree(port)
}
