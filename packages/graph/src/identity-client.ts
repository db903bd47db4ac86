import {
  type AccountInfo,
  AuthError,
  type INetworkModule,
  type NetworkResponse,
  PublicClientApplication,
} from '@azure/msal-node'
import { failureText } from '@tolvane/core/failure-text.ts'
import { impatientFetch } from '@tolvane/core/impatient-fetch.ts'
import { NoAnswerError } from '@tolvane/core/mail-errors.ts'
import type { SecretStore } from '@tolvane/core/secret-store.ts'
import { signInAnswerOf } from '@tolvane/core/sign-in-answer.ts'
import { takingTurns } from '@tolvane/core/taking-turns.ts'

export interface AccountReference {
  /** The library's lasting handle on the signed-in user. */
  readonly homeAccountId: string
  /** The mailbox's address. */
  readonly username: string
  readonly name?: string
}

export interface SignInRequest {
  readonly scopes: string[]
  readonly openBrowser: (url: string) => Promise<void>
  readonly redirectPort?: number
  /** What the browser's tab shows in the end. */
  readonly successPage: string
  readonly failurePage: string
  /** Ends the wait for the browser. */
  readonly signal: AbortSignal
}

/** What we ask of the OAuth library. */
export interface IdentityClient {
  /** Null when the tokens came without an account. */
  signIn(request: SignInRequest): Promise<AccountReference | null>
  accounts(): Promise<AccountReference[]>
  /** Takes an account as `accounts` gave it. Asks the user nothing. Never gives the token that was refused. */
  accessToken(account: AccountReference, scopes: string[], refused?: string): Promise<string>
  /** Takes an account as `accounts` gave it. */
  signOut(account: AccountReference): Promise<void>
}

/** This machine could not keep the new tokens, which says nothing about the grant. */
export class TokensNotStoredError extends Error {
  override readonly name = 'TokensNotStoredError'
}

export interface IdentityOptions {
  readonly clientId: string
  readonly tenantId: string
  readonly store: SecretStore
  readonly fetch?: typeof fetch
}

export function microsoftIdentity({ clientId, tenantId, store, fetch }: IdentityOptions): IdentityClient {
  const library = new PublicClientApplication({
    auth: { clientId, authority: `https://login.microsoftonline.com/${tenantId}` },
    cache: {
      cachePlugin: {
        // An empty text would leave the library with what it has in memory, such as a user signed out elsewhere.
        beforeCacheAccess: async ({ tokenCache }) => tokenCache.deserialize((await store.read()) || '{}'),
        afterCacheAccess: async ({ cacheHasChanged, tokenCache }) => {
          if (cacheHasChanged) await store.write(tokenCache.serialize()).catch(notStored)
        },
      },
    },
    system: { networkClient: networkClient(fetch) },
  })
  // The library's calls share one memory, and each empties it to read the file again: another one meanwhile would find
  // that nobody is signed in.
  const inTurn = takingTurns()
  return {
    async signIn({ scopes, redirectPort, successPage, failurePage, openBrowser, signal }) {
      const result = await library.acquireTokenInteractive({
        scopes,
        prompt: 'select_account', // else the browser's session decides, and no other mailbox can be connected
        preferredPort: redirectPort,
        successTemplate: successPage,
        errorTemplate: failurePage,
        async openBrowser(page) {
          signal.throwIfAborted()
          signal.addEventListener('abort', () => void decline(page))
          await openBrowser(page)
        },
      })
      return result.account
    },
    accounts: () => inTurn(() => library.getAllAccounts()),
    accessToken(account, scopes, refused) {
      const request = { account: account as AccountInfo, scopes }
      return inTurn(async () => {
        const { accessToken } = await library.acquireTokenSilent(request)
        if (accessToken !== refused) return accessToken // another request may have got a new one already
        return (await library.acquireTokenSilent({ ...request, forceRefresh: true })).accessToken
      })
    },
    signOut: (account) => inTurn(() => library.signOut({ account: account as AccountInfo })),
  }
}

function notStored(cause: unknown): never {
  throw new TokensNotStoredError(`The sign-in could not be stored: ${failureText(cause)}`, { cause })
}

/** The library listens until the browser comes back, and has no other end. So we come back in its place. */
async function decline(page: string): Promise<void> {
  const query = new URL(page).searchParams
  const answer = new URLSearchParams({ state: query.get('state') ?? '', error: 'access_denied' })
  // Nobody listens any more when the browser came back just now.
  await fetch(query.get('redirect_uri') ?? '', { method: 'POST', body: answer }).catch(() => {})
}

/**
 * The library's own client hides why a request failed, and its memory of a busy service then refuses further ones as if
 * the grant were gone. Here the cause stays, so that being offline can be told from having to sign in again.
 */
function networkClient(fetch: typeof globalThis.fetch | undefined): INetworkModule {
  const send = async <Body>(url: string, request: RequestInit & { body?: string }): Promise<NetworkResponse<Body>> => {
    try {
      const response = await impatientFetch(url, request, { fetch })
      const { status } = response
      const body = await signInAnswerOf<Body>(response)
      if (body === undefined) throw new NoAnswerError(`An empty answer with status ${status}.`)
      return { status, headers: Object.fromEntries(response.headers), body }
    } catch (cause) {
      const message = `Microsoft sign-in gave no answer: ${failureText(cause)}`
      throw Object.assign(new AuthError('network_error', ''), { message, cause }) // it passes on only errors of this class
    }
  }
  return {
    sendGetRequestAsync: (url, options) => send(url, { headers: options?.headers }),
    sendPostRequestAsync: (url, options) =>
      send(url, { method: 'POST', headers: options?.headers, body: options?.body }),
  }
}
