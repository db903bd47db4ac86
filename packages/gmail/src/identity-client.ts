import { failureText } from '@tolvane/core/failure-text.ts'
import { impatientFetch } from '@tolvane/core/impatient-fetch.ts'
import { signInAnswerOf } from '@tolvane/core/sign-in-answer.ts'
import { CodeChallengeMethod, type Credentials, OAuth2Client } from 'google-auth-library'
import { GMAIL_SCOPES } from './gmail-scopes.ts'

export interface GoogleTokens {
  readonly access_token: string
  readonly refresh_token?: string
  /** In milliseconds. */
  readonly expiry_date?: number
  /** Separated by spaces. */
  readonly scope?: string
}

export interface ConsentPage {
  readonly url: string
  /** Whoever redeems the code has to know it. */
  readonly codeVerifier: string
}

/** What we ask of the OAuth library. */
export interface IdentityClient {
  /** The browser comes back from the page with the same state. */
  consentPage(state: string): Promise<ConsentPage>
  redeem(code: string, codeVerifier: string): Promise<GoogleTokens>
  /** Gives only what Google issued anew. */
  renew(refreshToken: string): Promise<GoogleTokens>
}

export interface IdentityOptions {
  readonly clientId: string
  readonly clientSecret: string
  readonly fetch?: typeof fetch
}

export function googleIdentity(
  { clientId, clientSecret, fetch }: IdentityOptions,
  redirectUri: string,
): IdentityClient {
  const newClient = () => {
    const client = new OAuth2Client({
      clientId,
      clientSecret,
      redirectUri,
      transporterOptions: { fetchImplementation: answeredFetch(fetch) },
      useAuthRequestParameters: false, // these could write tokens to the console
    })
    // When an answer gets lost, the library would ask again with a code or a token that Google takes only once.
    const resolved = async <Request extends object>(request: Request) => ({ ...request, retryConfig: { retry: 0 } })
    client.transporter.interceptors.request.add({ resolved })
    return client
  }
  return {
    async consentPage(state) {
      const client = newClient()
      const { codeVerifier, codeChallenge } = await client.generateCodeVerifierAsync()
      const url = client.generateAuthUrl({
        access_type: 'offline',
        scope: GMAIL_SCOPES,
        code_challenge_method: CodeChallengeMethod.S256,
        code_challenge: codeChallenge,
        state,
        prompt: 'consent',
      })
      return { url, codeVerifier }
    },
    redeem(code, codeVerifier) {
      const client = newClient()
      return issuedTokens(client, () => client.getToken({ code, codeVerifier }))
    },
    renew(refreshToken) {
      const client = newClient()
      client.setCredentials({ refresh_token: refreshToken })
      return issuedTokens(client, () => client.getAccessToken())
    },
  }
}

async function issuedTokens(client: OAuth2Client, ask: () => Promise<unknown>): Promise<GoogleTokens> {
  let issued: Credentials = {}
  client.on('tokens', (tokens) => {
    issued = { ...tokens } // a copy, since the library then puts the old refresh token in place of a new one
  })
  await ask().catch((error: Error) => {
    throw withoutRequest(error)
  })
  if (!issued.access_token) throw new Error('Google gave no access token.')
  return issued as GoogleTokens // Google leaves out what it doesn't give, and never sends null
}

/** The library's errors carry the whole request, with the client's secret and the tokens in it. */
function withoutRequest({ message, cause }: Error): Error {
  return cause instanceof Error ? cause : new Error(message)
}

/** Says so when Google gave no answer, so that being offline can be told from having to sign in again. */
function answeredFetch(fetch: typeof globalThis.fetch | undefined): typeof globalThis.fetch {
  return async (url, init) => {
    try {
      const response = await impatientFetch(String(url), init as RequestInit & { body?: string }, { fetch })
      await signInAnswerOf(response.clone())
      return response
    } catch (cause) {
      const reason = failureText(cause)
      throw new Error(`Google sign-in gave no answer: ${reason}`, { cause })
    }
  }
}
