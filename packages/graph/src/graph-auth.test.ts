import { NoAnswerError, NotSignedInError, RedirectPortBusyError } from '@tolvane/core/mail-errors.ts'
import { FakeClock } from '@tolvane/testkit/fake-clock.ts'
import { FakeGraph } from '@tolvane/testkit/graph/fake-graph.ts'
import { freePort, occupy } from '@tolvane/testkit/loopback-ports.ts'
import { MemoryStore } from '@tolvane/testkit/memory-store.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { explainAuthError, GraphAuth, type GraphAuthConfig } from './graph-auth.ts'
import type { IdentityClient } from './identity-client.ts'

async function signInDesk() {
  const graph = await FakeGraph.start()
  onTestFinished(() => graph.close())
  const store = new MemoryStore()
  const pages: string[] = []
  const clock = new FakeClock()
  const config: GraphAuthConfig = {
    clock,
    clientId: '2e9c5f2a-0000-4000-8000-000000000000',
    tenantId: 'organizations',
    redirectPort: await freePort(),
    store,
    fetch: graph.fetch,
    openBrowser: async (page) => {
      pages.push(page)
      await graph.openBrowser(page)
    },
  }
  return { graph, store, pages, config, clock, auth: new GraphAuth(config) }
}

test('a sign-in comes back to the registered port and outlives the process', async () => {
  const { graph, auth, config, pages } = await signInDesk()
  const account = await auth.signIn()
  expect(account).toEqual({
    homeAccountId: graph.mailbox.homeAccountId,
    username: 'ana@example.com',
    name: 'Ana Lindqvist',
  })
  expect(new URL(pages[0]).searchParams.get('redirect_uri')).toBe(`http://localhost:${config.redirectPort}`)
  expect(graph.identity.tab).toContain('TolvaneMail is connected. You can close this tab.')

  const later = new GraphAuth(config)
  expect(await later.accounts()).toEqual([account])
  expect(graph.identity.mailboxOf(await later.accessToken())).toBe(graph.mailbox)
})

test('a port in use is named before a browser opens', async () => {
  const { auth, config, pages } = await signInDesk()
  await occupy(config.redirectPort ?? 0)
  const failure = await auth.signIn().catch((error) => error)
  expect(failure).toBeInstanceOf(RedirectPortBusyError)
  expect(failure).toMatchObject({ port: config.redirectPort, registeredAs: `http://localhost:${config.redirectPort}` })
  expect(pages).toEqual([])
})

test('a sign-in whose tab was closed ends by itself, or with the next one', async () => {
  const { graph, auth, config, clock, pages } = await signInDesk()
  const closedTab = async (page: string) => void pages.push(page)
  const forgotten = new GraphAuth({ ...config, openBrowser: closedTab }).signIn()
  const ended = expect(forgotten).rejects.toThrow('Another sign-in was started in place of this one.')
  await expect.poll(() => pages.length).toBe(1)
  expect((await auth.signIn()).username).toBe(graph.mailbox.address)
  await ended

  const late = new GraphAuth({ ...config, openBrowser: closedTab }).signIn()
  const timedOut = expect(late).rejects.toThrow('Timed out waiting for the browser to complete sign-in.')
  await expect.poll(() => pages.length).toBe(3)
  await clock.advance(300_000)
  await timedOut
  expect((await auth.signIn()).username).toBe(graph.mailbox.address)
})

test('a declined consent is explained, and the mailbox before it stays connected', async () => {
  const { graph, auth } = await signInDesk()
  await auth.signIn()
  graph.identity.refusal = 'AADSTS65001: The user or administrator has not consented to use the application.'
  await expect(auth.signIn()).rejects.toThrow(/^Consent was not granted\..*\(.*AADSTS65001.*\)$/)
  expect(graph.identity.tab).toContain('Sign-in failed. Close this tab and try again from TolvaneMail.')
  expect(graph.identity.mailboxOf(await auth.accessToken())).toBe(graph.mailbox)
})

test('each account has its own token, and the last to leave clears the file', async () => {
  const { graph, auth, store } = await signInDesk()
  const ana = await auth.signIn()
  graph.identity.user = graph.addMailbox('ben@example.com', 'Ben Okafor')
  const ben = await auth.signIn()
  const addressOf = async (id: string) => graph.identity.mailboxOf(await auth.accessToken(id))?.address
  expect(await addressOf(ana.homeAccountId)).toBe('ana@example.com')
  expect(await addressOf(ben.homeAccountId)).toBe('ben@example.com')

  await auth.signOut(ana.homeAccountId)
  await expect(auth.accessToken(ana.homeAccountId)).rejects.toThrow(NotSignedInError)
  expect(await addressOf(ben.homeAccountId)).toBe('ben@example.com')
  await auth.signOut(ben.homeAccountId)
  expect(store.text).toBeNull()
  await expect(auth.accessToken()).rejects.toThrow(
    'No Microsoft account is connected. Run the first-run setup to sign in.',
  )
})

test('a refresh that ends after the sign-out brings no tokens back', async () => {
  const { graph, auth, store } = await signInDesk()
  graph.identity.tokenSeconds = 60
  const { homeAccountId } = await auth.signIn()
  await Promise.all([auth.accessToken(homeAccountId), auth.signOut(homeAccountId)])
  expect(store.text).toBeNull()
})

test('many requests can ask for a token at once', async () => {
  const { graph, auth } = await signInDesk()
  await auth.signIn()
  const tokens = Array.from({ length: 300 }, async (_, delay) => {
    for (let turn = 0; turn < delay; turn++) await null // each starts at another moment of the others' work
    return auth.accessToken()
  })
  const mailboxes = (await Promise.all(tokens)).map((token) => graph.identity.mailboxOf(token))
  expect(new Set(mailboxes)).toEqual(new Set([graph.mailbox]))
})

test('for a token that was refused there is another one, and only one', async () => {
  const { graph, auth } = await signInDesk()
  await auth.signIn()
  const refused = await auth.accessToken()
  graph.identity.spoilAccessTokens()
  graph.requests.length = 0
  const tokens = await Promise.all(Array.from({ length: 4 }, () => auth.accessToken(undefined, refused)))
  expect(new Set(tokens).size).toBe(1)
  expect(graph.identity.mailboxOf(tokens[0])).toBe(graph.mailbox)
  expect(graph.requests).toHaveLength(1)
})

test('being offline can be told from a grant that is gone', async () => {
  const { graph, auth } = await signInDesk()
  graph.identity.tokenSeconds = 60
  await auth.signIn()
  const failure = () => auth.accessToken().catch((error) => error)

  graph.fault = () => 'no answer'
  const offline = await failure()
  expect(offline).toBeInstanceOf(NotSignedInError)
  expect(offline.cause.cause).toBeInstanceOf(TypeError) // as fetch reports it

  graph.fault = () => ({ status: 503, retryAfter: '600' })
  expect((await failure()).cause.cause).toMatchObject({ status: 503 })

  graph.fault = () => ({ status: 200, page: '<h1>Welcome to our hotel</h1>' })
  expect((await failure()).cause.cause).toBeInstanceOf(NoAnswerError)

  graph.fault = () => ({ status: 400, page: '{"error":"temporarily_unavailable"}' })
  expect((await failure()).cause.cause).toBeInstanceOf(NoAnswerError)

  graph.fault = () => null
  expect(await auth.accessToken()).toBeTruthy()

  graph.identity.revoke()
  const revoked = await failure()
  expect(revoked).toBeInstanceOf(NotSignedInError)
  expect(revoked.cause.message).toContain('AADSTS50173')
  expect(revoked.cause.cause).toBeUndefined()
})

test('a grant is as good as before when its new tokens can not be stored', async () => {
  const { graph, auth, store } = await signInDesk()
  graph.identity.tokenSeconds = 60
  await auth.signIn()
  const write = vi.spyOn(store, 'write').mockRejectedValue(new Error('The disk is full.'))
  const failure = await auth.accessToken().catch((error) => error)
  expect(failure).not.toBeInstanceOf(NotSignedInError)
  expect(failure.message).toContain('The disk is full.')
  write.mockRestore()
  expect(graph.identity.mailboxOf(await auth.accessToken())).toBe(graph.mailbox)
})

test('tokens without an account are no sign-in', async () => {
  const { config } = await signInDesk()
  const identity: IdentityClient = {
    signIn: async () => null,
    accounts: async () => [],
    accessToken: async () => 'token',
    signOut: async () => {},
  }
  await expect(new GraphAuth(config, identity).signIn()).rejects.toThrow(
    'Microsoft returned tokens without an account. Sign in again.',
  )
})

test.each([
  ['AADSTS7000218: client_assertion is missing', 'The app registration does not allow public client flows'],
  ['Bad REDIRECT_URI', 'The redirect URI does not match the registration.'],
  ['AADSTS90002: Tenant not found', 'Microsoft could not find that application or tenant.'],
  ['AADSTS90094: Needs an administrator', 'Consent was not granted.'],
])('%s is explained', (text, start) => {
  const explained = explainAuthError(new Error(text))
  expect(explained).toMatch(new RegExp(`^${start}`))
  expect(explained).toContain(` (${text})`)
})

test('what we do not know passes as it is', () => {
  expect(explainAuthError(new Error('AADSTS999: New.'))).toBe('AADSTS999: New.')
})
