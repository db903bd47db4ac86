import {
  type AccountInfo,
  AuthError,
  type INetworkModule,
  type NetworkResponse,
  PublicClientApplication,
} from '@azure/msal-node'
import type { SecretStore } from '@tolvane/core/secret-store.ts'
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
}

/** What we ask of the OAuth library. */
export interface IdentityClient {
  /** Null when the tokens came without an account. */
  signIn(request: SignInRequest): Promise<AccountReference | null>
  accounts(): Promise<AccountReference[]>
  /** Takes an account as `accounts` gave it. Asks the user nothing. */
  accessToken(account: AccountReference, scopes: string[]): Promise<string>
  /** Takes an account as `accounts` gave it. */
  signOut(account: AccountReference): Promise<void>
}

export interface IdentityOptions {
  readonly clientId: string
  readonly tenantId: string
  readonly store: SecretStore
  readonly fetch?: typeof fetch
}

export function microsoftIdentity({
  clientId,
  tenantId,
  store,
  fetch = globalThis.fetch,
}: IdentityOptions): IdentityClient {
  const library = new PublicClientApplication({
    auth: { clientId, authority: `https://login.microsoftonline.com/${tenantId}` },
    cache: {
      cachePlugin: {
        // An empty text would leave the library with what it has in memory, such as a user signed out elsewhere.
        beforeCacheAccess: async ({ tokenCache }) => tokenCache.deserialize((await store.read()) || '{}'),
        afterCacheAccess: async ({ cacheHasChanged, tokenCache }) => {
          if (cacheHasChanged) await store.write(tokenCache.serialize())
        },
      },
    },
    system: { networkClient: networkClient(fetch) },
  })
  // The library's calls share one memory, and each empties it to read the file again: another one meanwhile would find
  // that nobody is signed in.
  const inTurn = takingTurns()
  return {
    async signIn({ redirectPort, successPage, failurePage, ...request }) {
      const result = await library.acquireTokenInteractive({
        ...request,
        preferredPort: redirectPort,
        successTemplate: successPage,
        errorTemplate: failurePage,
      })
      return result.account
    },
    accounts: () => inTurn(() => library.getAllAccounts()),
    async accessToken(account, scopes) {
      const request = { account: account as AccountInfo, scopes }
      return (await inTurn(() => library.acquireTokenSilent(request))).accessToken
    },
    signOut: (account) => inTurn(() => library.signOut({ account: account as AccountInfo })),
  }
}

/**
 * The library's own client hides why a request failed, and its memory of a busy service then refuses further ones as if
 * the grant were gone. Here the cause stays, so that being offline can be told from having to sign in again.
 */
function networkClient(fetch: typeof globalThis.fetch): INetworkModule {
  const send = async <Body>(url: string, request: RequestInit): Promise<NetworkResponse<Body>> => {
    try {
      const response = await fetch(url, request)
      const { status } = response
      if (status === 429 || status >= 500) throw Object.assign(new Error(`status ${status}`), { status })
      return { status, headers: Object.fromEntries(response.headers), body: (await response.json()) as Body }
    } catch (cause) {
      const message = `Microsoft sign-in gave no answer: ${cause instanceof Error ? cause.message : cause}`
      throw Object.assign(new AuthError('network_error', ''), { message, cause }) // it passes on only errors of this class
    }
  }
  return {
    sendGetRequestAsync: (url, options) => send(url, { headers: options?.headers }),
    sendPostRequestAsync: (url, options) =>
      send(url, { method: 'POST', headers: options?.headers, body: options?.body }),
  }
}
