import { NotSignedInError } from '@tolvane/core/mail-errors.ts'
import { GmailError } from '@tolvane/gmail/gmail-error.ts'
import { connectedSource } from '@tolvane/testkit/gmail/connected-source.ts'
import type { Fault } from '@tolvane/testkit/gmail/fake-gmail.ts'
import { expect, test } from 'vitest'
import { importGmailSignatureText } from './signature-import.ts'
import { assertSignatureMailbox } from './signature-mailbox.ts'

test.each([
  [
    '<div>Ana Keller</div><div><a href="https://kestrel.example/">Kestrel</a></div>',
    'Ana Keller\nKestrel ( https://kestrel.example/ )',
  ],
  [
    '<img src="a" alt="phone"> 555 <a href="https://kestrel.example/"><img src="b" alt="Kestrel"></a>',
    '555 Kestrel ( https://kestrel.example/ )',
  ],
  ['', ''],
  ['<div><br></div>', ''],
  ['<div>&nbsp;</div>', ''],
])('the signature %j is imported as text', async (html, text) => {
  const { mailbox, source } = await connectedSource()
  mailbox.signature = html
  expect(await importGmailSignatureText({ signatureHtml: () => source.primarySignatureHtml() })).toEqual({ text })
})

test.each<[Fault, string]>([
  [
    { status: 403, code: 'accessNotConfigured' },
    'The Gmail API is not enabled on this Google Cloud project. Enable it under APIs & Services → Library → Gmail API.',
  ],
  [{ status: 429 }, 'Gmail is busy right now. Try the import again in a minute.'],
  [
    { status: 403, code: 'insufficientPermissions' },
    'Gmail did not allow reading your signature. Reconnect Gmail in Connections, then import again.',
  ],
  [{ status: 404 }, 'Could not read your Gmail signature. Try again, or reconnect Gmail in Connections.'],
  ['no answer', 'Could not read your Gmail signature. Try again, or reconnect Gmail in Connections.'],
])('after %j the user reads what to do', async (fault, sentence) => {
  const { gmail, source } = await connectedSource()
  gmail.fault = () => fault
  const failure = await importGmailSignatureText({ signatureHtml: () => source.primarySignatureHtml() }).catch((e) => e)
  expect(failure.message).toBe(sentence)
  expect(failure.cause).toBeInstanceOf(typeof fault === 'object' ? GmailError : Error)
})

test('a lost grant explains itself', async () => {
  const cause = new NotSignedInError('google')
  await expect(importGmailSignatureText({ signatureHtml: () => Promise.reject(cause) })).rejects.toMatchObject({
    message: cause.message,
    cause,
  })
})

test('a signature is only for the mailbox that the window shows', () => {
  assertSignatureMailbox('Ana@Example.com', 'ana@example.com')
  for (const other of ['ben@example.com', '', undefined, ['ana@example.com']]) {
    expect(() => assertSignatureMailbox(other, 'ana@example.com')).toThrow(
      'The connected mailbox changed. Your text is kept; check it, then Save again.',
    )
  }
})
