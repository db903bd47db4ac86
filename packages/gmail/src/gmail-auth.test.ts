import { once } from 'node:events'
import { connect } from 'node:net'
import { inspect } from 'node:util'
import { loopbackPortFree } from '@tolvane/core/loopback-port.ts'
import { NoAnswerError, NotSignedInError, RedirectPortBusyError } from '@tolvane/core/mail-errors.ts'
import { FakeGmail, type Fault } from '@tolvane/testkit/gmail/fake-gmail.ts'
import { freePort, occupy } from '@tolvane/testkit/loopback-ports.ts'
import { MemoryStore } from '@tolvane/testkit/memory-store.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { explainGoogleAuthError, GmailAuth, type GmailAuthConfig } from './gmail-auth.ts'
import { GmailClient } from './gmail-client.ts'
import { effectiveGmailScopes } from './gmail-scopes.ts'
import { type GoogleTokens, googleIdentity } from './identity-client.ts'

async function signInDesk(options: Partial<GmailAuthConfig> = {}) {
  const gmail = await FakeGmail.start()
  onTestFinished(() => gmail.close())
  const store = new MemoryStore()
  const pages: string[] = []
  const config = {
    clientId: '4711.apps.example',
    clientSecret: 'secret',
    redirectPort: await freePort(),
    store,
    fetch: gmail.fetch,
    openBrowser: async (page: string) => {
      pages.push(page)
      await gmail.openBrowser(page)
    },
    ...options,
  }
  const tokenRequests = () => gmail.requests.filter(({ host }) => host === 'oauth2.googleapis.com').length
  return { gmail, store, pages, config, tokenRequests, auth: new GmailAuth(config) }
}

/** The same grant, with an access token that ends then. */
function withTokenUntil(store: MemoryStore, expiry_date: number | undefined): void {
  store.text = JSON.stringify({ ...JSON.parse(store.text ?? ''), expiry_date })
}

test('a sign-in asks for consent, tells the tab in the end and outlives the process', async () => {
  const { gmail, auth, config, store, pages, tokenRequests } = await signInDesk()
  expect(await auth.signIn()).toEqual({ email: 'ana@example.com' })
  expect(Object.fromEntries(new URL(pages[0]).searchParams)).toEqual({
    access_type: 'offline',
    scope: 'https://www.googleapis.com/auth/gmail.modify',
    code_challenge_method: 'S256',
    code_challenge: expect.stringMatching(/^[\w-]{43}$/),
    state: expect.stringMatching(/^[\w-]{43}$/),
    prompt: 'consent',
    response_type: 'code',
    client_id: '4711.apps.example',
    redirect_uri: `http://127.0.0.1:${config.redirectPort}`,
  })
  expect(await gmail.identity.tab).toContain('TolvaneMail is connected. You can close this tab.')

  const later = new GmailAuth(config)
  expect(await later.connectedEmail()).toBe('ana@example.com')
  expect([await later.canSend(), await later.canModify()]).toEqual([true, true])
  store.reads = 0
  for (let request = 0; request < 3; request++) {
    expect(gmail.identity.mailboxOf(await later.accessToken())).toBe(gmail.mailbox)
  }
  expect([store.reads, tokenRequests()]).toEqual([1, 1])
})

test('a port in use is named before a browser opens', async () => {
  const { auth, config, pages } = await signInDesk()
  await occupy(config.redirectPort)
  const failure = await auth.signIn().catch((error) => error)
  expect(failure).toBeInstanceOf(RedirectPortBusyError)
  expect(failure).toMatchObject({ port: config.redirectPort, registeredAs: auth.redirectUri })
  expect(pages).toEqual([])
})

test('who begins anew, also with other client ids, ends the sign-in that still waits', async () => {
  const opened = Promise.withResolvers<void>()
  const { auth, config, gmail } = await signInDesk({ openBrowser: async () => opened.resolve() })
  const abandoned = expect(auth.signIn()).rejects.toThrow('Another sign-in was started in place of this one.')
  await opened.promise
  const anew = new GmailAuth({ ...config, openBrowser: async (page) => void (await gmail.openBrowser(page)) })
  expect(await anew.signIn()).toEqual({ email: 'ana@example.com' })
  await abandoned
})

test('only the answer to this very sign-in counts', async () => {
  const desk = await signInDesk({
    openBrowser: async (page) => {
      const { state, redirect_uri } = Object.fromEntries(new URL(page).searchParams)
      const ask = async (path: string, method = 'GET') => {
        const response = await fetch(redirect_uri + path, { method })
        return [response.status, await response.text()]
      }
      const unexpected = 'This sign-in response was not expected. Return to TolvaneMail.'
      expect(await ask('/?code=stolen&state=other')).toEqual([400, expect.stringContaining(unexpected)])
      expect(await ask('/?code=stolen')).toEqual([400, expect.stringContaining(unexpected)])
      expect(await ask(`/?state=${state}`)).toEqual([400, ''])
      expect(await ask(`/favicon.ico?code=1&state=${state}`)).toEqual([404, ''])
      expect(await ask(`/?code=1&state=${state}`, 'POST')).toEqual([404, ''])
      await desk.gmail.openBrowser(page)
    },
  })
  expect(await desk.auth.signIn()).toEqual({ email: 'ana@example.com' })
})

test('a connection that the browser opened in advance holds nothing up', async () => {
  const desk = await signInDesk({
    openBrowser: async (page) => {
      const spare = connect(desk.config.redirectPort, '127.0.0.1')
      spare.on('error', () => {})
      await once(spare, 'connect')
      await desk.gmail.openBrowser(page)
    },
  })
  await desk.auth.signIn()
  expect(await loopbackPortFree(desk.config.redirectPort)).toBe(true)
})

test('a tab that is closed too early does not stop the sign-in', async () => {
  const { gmail, auth } = await signInDesk()
  gmail.fault = ({ path }) => {
    if (path === '/token') gmail.identity.closeTab()
    return null
  }
  expect(await auth.signIn()).toEqual({ email: 'ana@example.com' })
})

const TOLD_OF_FAILURE = 'Sign-in failed. Close this tab and try again from TolvaneMail.'

test.each<[string, string, (gmail: FakeGmail) => void]>([
  ['a declined consent', 'access_denied', (gmail) => Object.assign(gmail.identity, { refusal: 'access_denied' })],
  ['a refused code', 'told to refuse', (gmail) => refuse(gmail, '/token', { status: 400 })],
  ['an unreadable profile', 'fetch failed', (gmail) => refuse(gmail, '/profile', 'no answer')],
])('%s leaves the mailbox before it connected', async (_, message, breakIt) => {
  const { gmail, auth, store } = await signInDesk()
  await auth.signIn()
  const { text } = store
  gmail.identity.user = gmail.addMailbox('ben@example.com', 'Ben Okafor')
  breakIt(gmail)
  await expect(auth.signIn()).rejects.toThrow(message)
  expect(await gmail.identity.tab).toContain(TOLD_OF_FAILURE)
  expect(store.text).toBe(text)
  expect(gmail.identity.mailboxOf(await auth.accessToken())).toBe(gmail.mailbox)
})

test('a sign-in ends when no browser opens or comes back', async () => {
  const closed = await signInDesk({ openBrowser: () => Promise.reject(new Error('No browser.')) })
  await expect(closed.auth.signIn()).rejects.toThrow('No browser.')
  const silent = await signInDesk({ openBrowser: async () => {}, timeoutMs: 20 })
  await expect(silent.auth.signIn()).rejects.toThrow('Timed out waiting for the browser to complete sign-in.')
  for (const { config } of [closed, silent]) expect(await loopbackPortFree(config.redirectPort)).toBe(true)
})

test.each([
  ['a minute', 60_000, 1],
  ['a little more than a minute', 60_001, 0],
  ['nobody knows how long', undefined, 1],
])('a token that lasts %s', async (_, leftMs, exchanges) => {
  const { auth, config, store, tokenRequests } = await signInDesk()
  await auth.signIn()
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  withTokenUntil(store, leftMs && Date.now() + leftMs)
  const before = tokenRequests()
  await new GmailAuth(config).accessToken()
  expect(tokenRequests() - before).toBe(exchanges)
})

test('one exchange serves all who ask, and a failed one is not the last', async () => {
  const { gmail, auth, tokenRequests } = await signInDesk()
  gmail.identity.tokenSeconds = 60
  gmail.identity.rotates = true // so the second exchange needs the refresh token of the first
  await auth.signIn()
  for (let round = 2; round < 4; round++) {
    const tokens = await Promise.all(Array.from({ length: 20 }, () => auth.accessToken()))
    expect([new Set(tokens).size, tokenRequests()]).toEqual([1, round])
  }
  gmail.fault = () => ({ status: 400 })
  await expect(auth.accessToken()).rejects.toThrow(NotSignedInError)
  gmail.fault = () => null
  expect(gmail.identity.mailboxOf(await auth.accessToken())).toBe(gmail.mailbox)
})

test('a token that Google has refused is not given again, and one exchange serves all whose token was', async () => {
  const { gmail, auth, config, tokenRequests } = await signInDesk()
  await auth.signIn()
  for (const desk of [auth, new GmailAuth(config)]) {
    const refused = await desk.accessToken()
    const before = tokenRequests()
    const tokens = await Promise.all([1, 2, 3].map(() => desk.accessToken('ana@example.com', refused)))
    expect([new Set(tokens).size, tokenRequests() - before]).toEqual([1, 1])
    expect(tokens).not.toContain(refused)
    expect(await desk.accessToken(undefined, refused)).toBe(tokens[0])
    expect(gmail.identity.mailboxOf(tokens[0])).toBe(gmail.mailbox)
  }
})

test('requests go on when Google refuses good tokens now and then', async () => {
  const { gmail, auth } = await signInDesk()
  await auth.signIn()
  gmail.identity.usesOfToken = 3
  const client = new GmailClient({
    token: (refused) => auth.accessToken('ana@example.com', refused),
    fetch: gmail.fetch,
  })
  for (let request = 0; request < 10; request++) {
    expect(await client.get('/profile')).toMatchObject({ emailAddress: 'ana@example.com' })
  }
})

test('a sign-in whose answer gets lost is not repeated with the same code', async () => {
  const { gmail, auth, tokenRequests } = await signInDesk()
  refuse(gmail, '/token', 'answer lost')
  await expect(auth.signIn()).rejects.toThrow('Google sign-in gave no answer: fetch failed')
  expect(tokenRequests()).toBe(1)
})

test('a refresh that ends after the sign-out brings no tokens back', async () => {
  const { gmail, auth, store } = await signInDesk()
  gmail.identity.tokenSeconds = 60
  await auth.signIn()
  const late = auth.accessToken()
  await auth.signOut()
  await expect(late).rejects.toThrow(NotSignedInError)
  expect([store.text, await auth.canSend()]).toEqual([null, false])
  await expect(auth.accessToken()).rejects.toThrow(
    'No Google account is connected. Run the first-run setup to sign in.',
  )
  await auth.signOut()
})

test('a refresh with the client ids of before does not undo a sign-in with new ones', async () => {
  const { gmail, auth, config, store } = await signInDesk()
  await auth.signIn()
  withTokenUntil(store, 0)
  const issued = Promise.withResolvers<GoogleTokens>()
  const identity = { ...googleIdentity(config, auth.redirectUri), renew: () => issued.promise }
  const late = new GmailAuth(config, identity).accessToken()
  gmail.identity.user = gmail.addMailbox('ben@example.com', 'Ben Okafor')
  await new GmailAuth(config).signIn()
  issued.resolve({ access_token: 'late' })
  await expect(late).rejects.toThrow(NotSignedInError)
  expect(await auth.connectedEmail()).toBe('ben@example.com')
})

test('a mailbox is never served with the tokens of another', async () => {
  const { gmail, auth } = await signInDesk()
  gmail.identity.tokenSeconds = 60
  await auth.signIn()
  expect(gmail.identity.mailboxOf(await auth.accessToken('Ana@example.com'))).toBe(gmail.mailbox)

  const late = auth.accessToken('ana@example.com')
  late.catch(() => {})
  gmail.identity.user = gmail.addMailbox('ben@example.com', 'Ben Okafor')
  await auth.signIn()
  expect([null, gmail.mailbox]).toContain(
    await late.then(
      (token) => gmail.identity.mailboxOf(token),
      () => null,
    ),
  )
  await expect(auth.accessToken('ana@example.com')).rejects.toThrow(NotSignedInError)
  expect(gmail.identity.mailboxOf(await auth.accessToken('ben@example.com'))).toBe(gmail.identity.user)
  expect(await auth.connectedEmail()).toBe('ben@example.com')
})

test('Google is asked whose an older grant is that does not say it', async () => {
  const { gmail, auth, config, store } = await signInDesk()
  await auth.signIn()
  store.text = JSON.stringify({ ...JSON.parse(store.text ?? ''), email: undefined })
  const later = new GmailAuth(config)
  await expect(later.accessToken('ben@example.com')).rejects.toThrow(NotSignedInError)
  expect(gmail.identity.mailboxOf(await later.accessToken('ana@example.com'))).toBe(gmail.mailbox)
})

test('being offline can be told from a grant that is gone, and no error carries a secret', async () => {
  const { gmail, auth, store } = await signInDesk()
  gmail.identity.tokenSeconds = 60
  await auth.signIn()
  const failure = () => auth.accessToken().catch((error) => error)

  gmail.fault = () => 'no answer'
  const offline = await failure()
  expect(offline).toBeInstanceOf(NotSignedInError)
  expect(offline.cause.message).toBe('Google sign-in gave no answer: fetch failed')
  expect(offline.cause.cause).toBeInstanceOf(TypeError) // as fetch reports it

  gmail.fault = () => ({ status: 503 })
  expect((await failure()).cause.cause).toMatchObject({ status: 503 })

  gmail.fault = () => ({ status: 403, page: '<h1>Blocked by your company</h1>' })
  expect((await failure()).cause.cause).toBeInstanceOf(NoAnswerError)

  gmail.fault = () => ({ status: 400, page: '{"error":"internal_failure"}' })
  expect((await failure()).cause.cause).toBeInstanceOf(NoAnswerError)

  gmail.fault = () => null
  gmail.identity.revoke()
  const revoked = await failure()
  expect(revoked).toBeInstanceOf(NotSignedInError)
  expect([revoked.cause.message, revoked.cause.cause]).toEqual(['invalid_grant', undefined])

  const shown = inspect([offline, revoked], { depth: 20 })
  for (const secret of ['secret', JSON.parse(store.text ?? '').refresh_token]) expect(shown).not.toContain(secret)
})

test.each([
  ['read-only and send', { scope: ' gmail.readonly\n gmail.send ' }, [false, false]],
  ['read-only', { granted_scopes: ['gmail.readonly'], scope: 'gmail.modify' }, [false, false]],
  ['full access', { scope: 'https://mail.google.com/' }, [true, true]],
])('a stored grant for %s', async (_, record, allowed) => {
  const { auth, store } = await signInDesk()
  store.text = JSON.stringify(record).replaceAll('gmail.', 'https://www.googleapis.com/auth/gmail.')
  expect([await auth.canSend(), await auth.canModify()]).toEqual(allowed)
})

test('a token answer that names no scopes grants what was asked for', () => {
  expect(effectiveGmailScopes(undefined)).toEqual(['https://www.googleapis.com/auth/gmail.modify'])
})

test('a grant that cannot be read counts as none', async () => {
  const { auth, store } = await signInDesk()
  store.text = '{"refresh'
  expect([await auth.connectedEmail(), await auth.canSend()]).toEqual([null, false])
  await expect(auth.accessToken()).rejects.toThrow(NotSignedInError)
})

test.each([
  ['redirect_uri_mismatch', 'Google rejected the redirect.'],
  ['invalid_client', 'Google did not recognise the client id or secret.'],
  ['access_denied', 'Consent was declined in the browser.'],
  ['Gmail API has not been used in project 1 before', 'The Gmail API is not enabled on this Google Cloud project.'],
  ['invalid_grant', 'Google no longer accepts this sign-in. If the app is still in Testing'],
  ['something else', 'something else'],
])('%s is explained', (text, start) => {
  const explained = explainGoogleAuthError(new Error(text))
  expect(explained).toMatch(new RegExp(`^${start}`))
  expect(explained).toContain(text)
})

test('an account without a mailbox says what to do, and so does one whose mail was not shared', async () => {
  const { gmail, auth } = await signInDesk()
  const failure = () => auth.signIn().catch(explainGoogleAuthError)
  gmail.mailbox.isMissing = true
  expect(await failure()).toMatch(/^This Google account has no Gmail mailbox\. Sign in with one that has\. /)
  refuse(gmail, '/profile', { status: 403, code: 'insufficientPermissions' })
  expect(await failure()).toMatch(/^Google did not give access to your mail\. Connect Gmail again, and tick the box /)
})

test('what an unpublished project grants ends after a week', async () => {
  const { gmail, auth } = await signInDesk()
  gmail.identity.isTesting = true
  await auth.signIn()
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 7 * 86_400_000 })
  onTestFinished(() => void vi.useRealTimers())
  expect(await auth.accessToken().catch(({ advice }) => advice)).toContain('seven days: publish it')
})

function refuse(gmail: FakeGmail, path: string, fault: Fault): void {
  gmail.fault = (request) => (request.path.startsWith(path) ? fault : null)
}
