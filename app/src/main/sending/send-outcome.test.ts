import { once } from 'node:events'
import { createServer } from 'node:net'
import { NotSentError, notSentFrom } from '@tolvane/core/mail-errors.ts'
import { GraphError } from '@tolvane/graph/graph-error.ts'
import { freePort } from '@tolvane/testkit/loopback-ports.ts'
import { expect, onTestFinished, test } from 'vitest'
import { beforeProviderSend, legacySendFailureMessage, sendFailureOutcome } from './send-outcome.ts'

const refusal = (status: number, code?: string) =>
  new GraphError({ status, code, url: 'https://graph.example/send', detail: 'The address is not valid.' })

const failedFetch = (cause: object) => Object.assign(new TypeError('fetch failed'), { cause })
const failureOf = (request: Promise<unknown>) =>
  request.then(
    () => expect.unreachable(),
    (error) => error,
  )

const OFFLINE = 'There is no connection to Outlook. Nothing was sent, so send it again when you are online.'
const BUSY = 'Outlook is not available right now. Nothing was sent, so send it again in a few minutes.'
const REFUSED = 'Outlook refused this message, so change it or write it in Outlook itself: The address is not valid.'

test.each<[string, unknown, string]>([
  ['a failure of ours before the request', new NotSentError('Too large.'), 'Too large.'],
  ['a broken connection before it', notSentFrom(failedFetch({ code: 'ECONNRESET', syscall: 'read' })), OFFLINE],
  ['an unknown name', failedFetch({ code: 'ENOTFOUND', syscall: 'getaddrinfo' }), OFFLINE],
  ['no way to any address of the name', failedFetch(new AggregateError([{ syscall: 'connect' }])), OFFLINE],
  ['no answer to the attempt to connect', failedFetch({ code: 'UND_ERR_CONNECT_TIMEOUT' }), OFFLINE],
  ['a fault of the provider before the request', notSentFrom(refusal(503), 503), BUSY],
  ['a refusal', refusal(400, 'ErrorInvalidRecipients'), REFUSED],
])('nothing has left after %s', (_, failure, message) => {
  expect(sendFailureOutcome(failure, 'Outlook')).toEqual({ message, uncertain: false })
  expect(legacySendFailureMessage(failure)).toMatch(
    /^The message was not sent\. Nothing was delivered, so it is safe to try again\. Provider detail: ./,
  )
})

test.each<[string, unknown, string]>([
  ['a provider that gave up waiting', refusal(408), 'Outlook answered with an error (408).'],
  ['a fault of the provider', refusal(503), 'Outlook answered with an error (503).'],
  [
    'a connection that broke off',
    failedFetch({ code: 'ECONNRESET', syscall: 'read' }),
    'The connection to Outlook broke off.',
  ],
  [
    'one that went dead',
    failedFetch({ code: 'EHOSTUNREACH', syscall: 'read' }),
    'The connection to Outlook broke off.',
  ],
  ['anything else', 'No.', 'No.'],
])('the mail may have left after %s', (_, failure, reason) => {
  expect(sendFailureOutcome(failure, 'Outlook')).toEqual({
    message: `${reason} Delivery could not be confirmed. Check Sent before retrying.`,
    uncertain: true,
  })
  expect(legacySendFailureMessage(failure)).toMatch(
    /^TolvaneMail could not confirm whether the message was sent\. Check the mailbox Sent folder before trying again\. Provider detail: ./,
  )
})

test('a real connection that is refused is told from one that breaks', async () => {
  const refused = await failureOf(fetch(`http://localhost:${await freePort()}`, { method: 'POST' }))
  expect(sendFailureOutcome(refused, 'Outlook')).toEqual({ message: OFFLINE, uncertain: false })

  const server = createServer((socket) => socket.once('data', () => socket.destroy())).listen(0, '127.0.0.1')
  onTestFinished(() => void server.close())
  await once(server, 'listening')
  const { port } = server.address() as { port: number }
  const broken = await failureOf(fetch(`http://127.0.0.1:${port}`, { method: 'POST' }))
  expect(sendFailureOutcome(broken, 'Outlook').uncertain).toBe(true)
})

test('whatever fails before the send request is marked as not sent', async () => {
  expect(await beforeProviderSend(() => 7)).toBe(7)
  const unreachable = refusal(503)
  const failure = await failureOf(beforeProviderSend(() => Promise.reject(unreachable)))
  expect(failure).toMatchObject({ name: 'NotSentError', cause: unreachable })
  const known = new NotSentError('Too large.', { status: 413 })
  await expect(beforeProviderSend(() => Promise.reject(known))).rejects.toBe(known)
})
