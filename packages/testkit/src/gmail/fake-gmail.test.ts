/*
 * Sends requests that the contract doesn't know to a running `FakeGmail`, and expects each to be
 * refused twice: at once by its status, and again when the fake is closed.
 */
import { expect, test } from 'vitest'
import { FakeGmail } from './fake-gmail.ts'

// Apart from the unknown path, which gives 404, the rows break one rule each in the query, the
// field selection or the body.
test.each([
  ['GET', '/nothing', undefined, 404],
  ['GET', '/messages?from=bea', undefined, 400],
  ['GET', '/messages?maxResults=many', undefined, 400],
  ['GET', '/messages/1?format=whole', undefined, 400],
  ['GET', '/messages/1?fields=payload(body,text)', undefined, 400],
  ['POST', '/labels', { title: 'Claims' }, 400],
  ['POST', '/labels', { name: 7 }, 400],
  ['POST', '/messages/batchModify', { ids: '1' }, 400],
  ['POST', '/messages/1/trash', {}, 400],
])('%s %s with the body %o is refused, and fails the test that made it', async (method, path, body, status) => {
  const gmail = await FakeGmail.start()
  const response = await gmail.fetch(`https://gmail.googleapis.com/gmail/v1/users/me${path}`, {
    method,
    headers: { Authorization: `Bearer ${gmail.identity.accessToken()}` },
    body: body && JSON.stringify(body),
  })
  expect(response.status).toBe(status)
  await expect(gmail.close()).rejects.toThrow(`The real service knows no such request:\n${method} ${path}`)
})
