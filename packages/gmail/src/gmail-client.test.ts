import { FileRequests } from '@tolvane/core/file-requests.ts'
import { NotSentError, NotSignedInError } from '@tolvane/core/mail-errors.ts'
import { inBackground } from '@tolvane/core/request-gate.ts'
import { FakeClock } from '@tolvane/testkit/fake-clock.ts'
import { scriptedService } from '@tolvane/testkit/scripted-service.ts'
import { expect, test } from 'vitest'
import { GMAIL_BASE, GmailClient } from './gmail-client.ts'
import { isRefusal } from './gmail-error.ts'
import { costOf, gmailGate } from './request-costs.ts'

function clientOf(answers: Response[], token = async () => 'token') {
  const service = scriptedService(answers)
  return { ...service, client: new GmailClient({ ...service, token }) }
}

const refusal = (status: number, { reason = 'ofKind', ...headers }: Record<string, string> = {}) =>
  Response.json(
    { error: { code: status, message: 'No.', errors: [{ reason }], status: 'DENIED' } },
    { status, headers },
  )

test('reads are tried five times, with growing waits', async () => {
  const { client, requests, waits } = clientOf([503, 500, 502, 500, 503].map((status) => refusal(status)))
  await expect(client.get('/threads', { q: 'in:sent a&b', pageToken: undefined, maxResults: 2 })).rejects.toMatchObject(
    {
      status: 503,
      reason: 'ofKind',
      message: `Gmail 503 on ${GMAIL_BASE}/threads: No.`, // what was searched for is the user's own affair
    },
  )
  expect(requests.map(({ url }) => url)).toEqual(Array(5).fill(`${GMAIL_BASE}/threads?q=in%3Asent+a%26b&maxResults=2`))
  expect(waits.map((ms, index) => ms >= 1000 * 2 ** index && ms <= 1000 * 2 ** index + 500)).toEqual(
    Array(4).fill(true),
  )
})

test('after a refusal for its rate a request waits for a minute', async () => {
  const { client, waits } = clientOf([refusal(403, { reason: 'userRateLimitExceeded' }), Response.json({ id: 1 })])
  expect(await client.post('/threads/1/modify', {})).toEqual({ id: 1 })
  expect(waits).toEqual([60_000])
})

test.each([
  ['header', { 'Retry-After': '7' }, 'No.'],
  ['message', { Date: 'Mon, 02 Mar 2026 09:00:00 GMT' }, 'Too much.  Retry after 2026-03-02T09:00:07.000Z'],
])('a wait that stands in the %s is kept to exactly', async (_, headers, message) => {
  const refused = Response.json(
    { error: { message, errors: [{ reason: 'rateLimitExceeded' }] } },
    { status: 429, headers },
  )
  const { client, waits } = clientOf([refused, Response.json({ id: 1 })])
  expect(await client.get('/profile')).toEqual({ id: 1 })
  expect(waits).toEqual([7000])
})

test.each([
  ['a refused read', 403, (client: GmailClient) => client.get('/x')],
  ['a change', 503, (client: GmailClient) => client.post('/x', {})],
  ['a delivery', 503, (client: GmailClient) => client.postSend('/x', {})],
  ['a redirected delivery', 307, (client: GmailClient) => client.postSend('/x', {})],
])('%s is asked for once', async (_, status, ask) => {
  const { client, requests } = clientOf([refusal(status), Response.json({})])
  await expect(ask(client)).rejects.toMatchObject({ name: 'GmailError', status })
  expect(requests).toHaveLength(1)
  expect(requests[0].init.redirect).toBe('manual')
})

test('an answer without a body is nothing, and an error says what it can', async () => {
  const plain = new Response('<h1>Gone</h1>', { status: 410, statusText: 'Gone' })
  const old = Response.json({ error: { message: 'No.', status: 'FAILED_PRECONDITION' } }, { status: 400 })
  const { client } = clientOf([new Response(null, { status: 204 }), plain, old])
  expect(await client.get('/a')).toBeUndefined()
  await expect(client.get('/b')).rejects.toThrow(`Gmail 410 on ${GMAIL_BASE}/b: Gone`)
  await expect(client.get('/c')).rejects.toMatchObject({ reason: 'FAILED_PRECONDITION' })
})

test('a delivery without a token was not sent, other requests ask for a sign-in', async () => {
  const { client, requests } = clientOf([], () => Promise.reject(new NotSignedInError('google')))
  await expect(client.postSend('/messages/send', {})).rejects.toThrow(NotSentError)
  await expect(client.get('/profile')).rejects.toThrow(NotSignedInError)
  expect(requests).toEqual([])
})

test('many messages are fetched four at a time, without those that are gone', async () => {
  let running = 0
  let most = 0
  const client = new GmailClient({
    token: async () => 'token',
    fetch: async (url) => {
      most = Math.max(most, ++running)
      await null
      running--
      const id = new URL(String(url)).pathname.split('/').at(-1)
      return Number(id) % 5 === 0 ? refusal(404) : Response.json({ id })
    },
  })
  const told: number[] = []
  const ids = Array.from({ length: 10 }, (_, index) => String(index))
  const messages = await client.getMessages(ids, new FileRequests(isRefusal), (done) => told.push(done))
  expect(messages.map(({ id }) => id).sort()).toEqual(ids.filter((id) => id !== '0' && id !== '5'))
  expect(told).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 9, 10])
  expect(most).toBe(4)
})

test('a conversation is archived at once, also while a sync takes all that Gmail allows', async () => {
  const gate = gmailGate(new FakeClock()) // no time passes
  const pass = (method: string, path: string) => gate.pass(costOf(method, path), async () => 'passed')
  await inBackground(() => Promise.all(Array.from({ length: 45 }, () => pass('GET', '/messages/1'))))
  void inBackground(() => pass('GET', '/messages/1')) // has to wait
  expect(await pass('GET', '/threads/1')).toBe('passed')
  expect(await pass('POST', '/messages/batchModify')).toBe('passed')
  expect(await pass('GET', '/threads/1')).toBe('passed')
})
