import { NotSentError } from '@tolvane/core/mail-errors.ts'
import { expect, test } from 'vitest'
import { beforeProviderSend, legacySendFailureMessage, sendFailureOutcome } from './send-outcome.ts'

const refusal = (status: unknown) => Object.assign(new Error('No.'), { status })

test.each([
  ['a failure before the request', new NotSentError('No.', { status: 503 })],
  ['a refusal', refusal(400)],
  ['a refusal with its status as text', refusal('409')],
])('nothing has left after %s', (_, failure) => {
  expect(sendFailureOutcome(failure)).toEqual({ message: 'No.', uncertain: false })
  expect(legacySendFailureMessage(failure)).toBe(
    'The message was not sent. Nothing was delivered, so it is safe to try again. Provider detail: No.',
  )
})

test.each([
  ['a provider that gave up waiting', refusal(408)],
  ['a fault of the provider', refusal(503)],
  ['a broken connection', refusal(undefined)],
  ['a status that is none', refusal('none')],
  ['a thrown text', 'No.'],
])('the mail may have left after %s', (_, failure) => {
  expect(sendFailureOutcome(failure)).toEqual({
    message: 'No. Delivery could not be confirmed. Check Sent before retrying.',
    uncertain: true,
  })
  expect(legacySendFailureMessage(failure)).toBe(
    'TolvaneMail could not confirm whether the message was sent. Check the mailbox Sent folder before trying again. Provider detail: No.',
  )
})

test('whatever fails before the send request is marked as not sent', async () => {
  expect(await beforeProviderSend(() => 7)).toBe(7)
  const unreachable = refusal(503)
  const failure = await beforeProviderSend(() => Promise.reject(unreachable)).catch((error) => error)
  expect(failure).toMatchObject({ name: 'NotSentError', message: 'No.', cause: unreachable })
  expect(sendFailureOutcome(failure).uncertain).toBe(false)
  const known = new NotSentError('Too large.', { status: 413 })
  await expect(beforeProviderSend(() => Promise.reject(known))).rejects.toBe(known)
})
