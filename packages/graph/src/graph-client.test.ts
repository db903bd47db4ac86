import { NotSentError, NotSignedInError } from '@tolvane/core/mail-errors.ts'
import { scriptedService } from '@tolvane/testkit/scripted-service.ts'
import { expect, test } from 'vitest'
import { GRAPH_BASE, GraphClient } from './graph-client.ts'

function clientOf(answers: Response[], token = async () => 'token') {
  const service = scriptedService(answers)
  return { ...service, client: new GraphClient({ ...service, token }) }
}

const refusal = (status: number, headers?: Record<string, string>) =>
  Response.json({ error: { code: 'ErrorOfKind', message: 'No.' } }, { status, headers })

test('reads are tried five times, with growing waits', async () => {
  const { client, requests, waits } = clientOf([503, 500, 502, 503, 503].map((status) => refusal(status)))
  await expect(client.get('/me/messages')).rejects.toMatchObject({
    status: 503,
    code: 'ErrorOfKind',
    message: `Graph 503 on ${GRAPH_BASE}/me/messages: No.`,
  })
  expect(requests).toHaveLength(5)
  expect(waits.map((ms, index) => ms >= 1000 * 2 ** index && ms <= 1000 * 2 ** index + 500)).toEqual(
    Array(4).fill(true),
  )
})

test.each([
  ['3', 3000],
  ['0.5', 500],
])('Retry-After "%s" is waited for exactly', async (value, waitMs) => {
  const { client, waits } = clientOf([refusal(429, { 'Retry-After': value }), Response.json({ id: 1 })])
  expect(await client.get('/me')).toEqual({ id: 1 })
  expect(waits).toEqual([waitMs])
})

test.each([
  ['a refused read', 404, (client: GraphClient) => client.get('/x')],
  ['a mailbox write', 503, (client: GraphClient) => client.postOnce('/x', {})],
  ['a change', 503, (client: GraphClient) => client.patchOnce('/x', {})],
  ['a removal', 503, (client: GraphClient) => client.deleteOnce('/x')],
  ['a delivery', 503, (client: GraphClient) => client.postSend('/x', {})],
  ['a redirected delivery', 307, (client: GraphClient) => client.postSend('/x', {})],
])('%s is asked for once', async (_, status, ask) => {
  const { client, requests } = clientOf([refusal(status), Response.json({})])
  await expect(ask(client)).rejects.toMatchObject({ name: 'GraphError', status })
  expect(requests).toHaveLength(1)
  expect(requests[0].init.redirect).toBe('manual')
})

test.each([
  [undefined, 'IdType="ImmutableId"'],
  ['outlook.body-content-type="html"', 'IdType="ImmutableId", outlook.body-content-type="html"'],
  ['IdType="RestId"', 'IdType="RestId"'],
])('with the preference %s it asks for %s', async (prefer, sent) => {
  const link = 'https://graph.example/next?$skiptoken=a%2Bb'
  const { client, requests } = clientOf([Response.json({})])
  await client.get(link, prefer === undefined ? undefined : { Prefer: prefer })
  expect(requests[0]).toMatchObject({ url: link, init: { headers: { Prefer: sent, Authorization: 'Bearer token' } } })
})

test('an answer without a body is nothing, and an error without JSON gives its status text', async () => {
  const plain = new Response('<h1>Gone</h1>', { status: 410, statusText: 'Gone' })
  const { client } = clientOf([new Response(null, { status: 204 }), new Response(''), plain])
  expect(await client.get('/a')).toBeUndefined()
  expect(await client.get('/b')).toBeUndefined()
  await expect(client.postOnce('/c', {})).rejects.toThrow(`Graph 410 on ${GRAPH_BASE}/c: Gone`)
})

test('a delivery without a token was not sent, other requests ask for a sign-in', async () => {
  const { client, requests } = clientOf([], () => Promise.reject(new NotSignedInError('microsoft')))
  await expect(client.postSend('/me/messages/1/send', {})).rejects.toThrow(NotSentError)
  await expect(client.get('/me')).rejects.toThrow(NotSignedInError)
  expect(requests).toEqual([])
})

test('a refusal that is not Graph’s own may pass', async () => {
  const { client, requests } = clientOf([new Response('<h1>Sign in</h1>', { status: 403 }), Response.json({ id: 1 })])
  expect(await client.get('/me')).toEqual({ id: 1 })
  expect(requests).toHaveLength(2)
})

test('what the user searched for is in no error', async () => {
  const { client } = clientOf([refusal(400)])
  await expect(client.get('/me/messages?$search=%22divorce%22')).rejects.toThrow(
    `Graph 400 on ${GRAPH_BASE}/me/messages: No.`,
  )
})

test('an upload shows its secret address to nobody and takes no token', async () => {
  const { client, requests } = clientOf([refusal(500)])
  const upload = client.putUploadChunk('https://upload.example/1?authtoken=secret', Buffer.from('abc'), 'bytes 0-2/3')
  await expect(upload).rejects.toThrow('Graph 500 on https://upload.example/1: No.')
  expect(requests[0].init.headers).toEqual({
    'Content-Length': '3',
    'Content-Range': 'bytes 0-2/3',
    'Content-Type': 'application/octet-stream',
  })
})
