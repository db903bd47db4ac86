/*
 * Checks how strict the fake is, by sending raw requests through its `fetch`. Most tests go
 * through `asked`, which starts a graph of its own for every request and also reports whether
 * closing it succeeds. That second result matters: a request outside the contract gets an error
 * like the service's, and then makes `close` reject, so a test can't overlook it even if the
 * application swallows the error.
 */
import { expect, onTestFinished, test } from 'vitest'
import { FakeGraph } from './fake-graph.ts'

const BASE = 'https://graph.microsoft.com/v1.0'

async function asked(method: string, path: string, body?: unknown, scope?: string) {
  const graph = await FakeGraph.start()
  const { mailbox, identity } = graph
  // The message isn't a draft, which is why changing its subject is refused below while changing
  // `isRead` is answered.
  const id = mailbox.add({ attachments: [{ name: 'a.txt', content: 'a' }] })
  // The id has to stay a single path segment: the fake splits the path at slashes first and
  // decodes the segments afterwards.
  const response = await graph.fetch(`${BASE}${path.replace('MESSAGE', encodeURIComponent(id))}`, {
    method,
    headers: { Authorization: `Bearer ${identity.accessToken(mailbox, scope)}`, Prefer: 'IdType="ImmutableId"' },
    body: body === undefined ? undefined : JSON.stringify(body),
  })
  const text = await response.text()
  // Turns both outcomes into words, so that a rejected close can be compared like any other value.
  const closed = await graph.close().then(
    () => 'passes',
    () => 'fails',
  )
  return { status: response.status, error: text && JSON.parse(text).error, closed }
}

test.each([
  [
    'GET',
    '/me/mailFolders?$select=id,wellKnownName',
    undefined,
    "a property named 'wellKnownName' on type 'microsoft.graph.mailFolder'",
  ],
  [
    'GET',
    '/me/messages/MESSAGE/attachments?$select=contentBytes',
    undefined,
    "'contentBytes' on type 'microsoft.graph.attachment'",
  ],
  ['GET', '/me/messages?$select=microsoft.graph.fileAttachment/contentId', undefined, "'fileAttachment'"],
  ['GET', '/me/messages?$top=1001', undefined, 'limit'],
  ['GET', '/me/messages/MESSAGE?$top=1', undefined, "query option '$top'"],
  ['GET', '/me/mailbox', undefined, "Resource not found for the segment 'mailbox'."],
  ['PUT', '/me/messages/MESSAGE', {}, 'not allowed'],
  ['PATCH', '/me/messages/MESSAGE', { internetMessageHeaders: [{ name: 'x-a', value: 'b' }] }, 'Set action is invalid'],
  ['PATCH', '/me/messages/MESSAGE', { subject: 'Sent long ago' }, 'Set action is invalid'],
  ['PATCH', '/me/messages/MESSAGE', { isRead: 'yes' }, "Cannot convert the value of 'isRead'"],
  ['POST', '/me/messages', { subjekt: 'New' }, "The property 'subjekt' does not exist"],
  ['POST', '/me/messages/MESSAGE/attachments', { name: 'a.txt' }, "'body' has to name its type."],
  ['POST', '/me/messages/MESSAGE/move', { folder: 'inbox' }, "The parameter 'folder' does not exist on 'move'."],
])('%s %s fails the test that asks for it', async (method, path, body, message) => {
  const { status, error, closed } = await asked(method, path, body)
  expect([status, closed]).toEqual([method === 'PUT' ? 405 : 400, 'fails'])
  expect(error).toMatchObject({ code: expect.any(String), innerError: { date: expect.any(String) } })
  expect(error.message).toContain(message)
})

test.each([
  ['GET', '/me/messages/MESSAGE/attachments?$select=id,microsoft.graph.fileAttachment/contentId', undefined, 200],
  ['PATCH', '/me/messages/MESSAGE', { isRead: true }, 200],
  ['POST', '/me/messages/MESSAGE/move', { destinationId: 'Archive' }, 201],
])('%s %s is answered', async (method, path, body, status) => {
  expect(await asked(method, path, body)).toMatchObject({ status, closed: 'passes' })
})

test('each request needs its own scope', async () => {
  const scope = 'https://graph.microsoft.com/Mail.ReadWrite'
  // A known request that is refused for its scope gets a 403 from the scope check, which runs
  // after the contract check.
  expect(await asked('POST', '/me/messages/MESSAGE/send', undefined, scope)).toMatchObject({ status: 403 })
  expect(await asked('GET', '/me')).toMatchObject({ status: 403, error: { code: 'ErrorAccessDenied' } })
})

test('more than four requests at a time are turned away, until somebody has waited', async () => {
  const graph = await FakeGraph.start()
  onTestFinished(() => graph.close())
  const headers = { Authorization: `Bearer ${graph.identity.accessToken()}` }
  const ask = () => graph.fetch(`${BASE}/me/mailFolders`, { headers })
  // Every call counts itself as under way before its first await, so all eight overlap however
  // fast the answers come. Four are within the limit and the other four get a 429.
  const answers = await Promise.all(Array.from({ length: 8 }, ask))
  const refused = answers.filter(({ status }) => status === 429)
  expect(refused).toHaveLength(4)
  expect(refused.every((answer) => answer.headers.get('Retry-After') === '1')).toBe(true)
  // All eight have ended by now, and each took itself off the count, so a single request gets
  // through again.
  expect((await ask()).status).toBe(200)
})
