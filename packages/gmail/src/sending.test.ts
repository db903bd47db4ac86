import { NotSentError } from '@tolvane/core/mail-errors.ts'
import type { OutgoingMessage } from '@tolvane/core/mail-source.ts'
import { connectedSource } from '@tolvane/testkit/gmail/connected-source.ts'
import type { Fault } from '@tolvane/testkit/gmail/fake-gmail.ts'
import { headerOf } from '@tolvane/testkit/gmail/mime.ts'
import { expect, test } from 'vitest'
import { GmailError } from './gmail-error.ts'

const message: OutgoingMessage = {
  to: [{ name: 'Beä', address: 'bea@elsewhere.example' }],
  subject: 'Offer – März',
  bodyText: 'As promised.',
  body: { ownHtml: '<div>As promised.</div>', html: '<div>As promised.</div><p>quote</p>', text: 'As promised.' },
  attemptId: 'attempt-1',
}

test('a reply leaves whole and joins its conversation', async () => {
  const { mailbox, source } = await connectedSource()
  mailbox.add({ conversationId: 'c1' })
  const content = Buffer.alloc(2_000_000, Buffer.from(Array.from({ length: 251 }, (_, index) => index)))
  const attachments = [{ filename: 'Übersicht.pdf', mimeType: 'application/pdf', content }]
  const result = await source.send({ ...message, attachments, threadId: 'c1', inReplyTo: '<1@elsewhere.example>' })

  const [sent, ...more] = mailbox.deliveries
  expect(more).toEqual([])
  expect(result).toEqual({ status: 'sent', remoteMessageId: sent.id })
  expect(sent.threadId).toBe('c1')
  const { headers, parts } = sent.mime
  expect(['From', 'To', 'Subject', 'In-Reply-To'].map((name) => headerOf(headers, name))).toEqual([
    'Ana Lindqvist <ana@example.com>',
    'Beä <bea@elsewhere.example>',
    'Offer – März',
    '<1@elsewhere.example>',
  ])
  const [text, file] = parts
  expect(text.parts.map((part) => [part.mimeType, part.content.toString()])).toEqual([
    ['text/plain', 'As promised.'],
    ['text/html', '<div>As promised.</div><p>quote</p>'],
  ])
  expect([file.filename, file.mimeType, file.content.equals(content)]).toEqual([
    'Übersicht.pdf',
    'application/pdf',
    true,
  ])
})

test('a mail that cannot be written was not sent', async () => {
  const { gmail, source } = await connectedSource()
  const failure = await source.send({ ...message, to: [] }).catch((error) => error)
  expect(failure).toBeInstanceOf(NotSentError)
  expect(failure.message).toBe('Cannot send a message with no recipient.')
  expect(gmail.requests).toEqual([])
})

test.each<Fault | null>([null, 'no answer', 'answer lost', { status: 400 }, { status: 503 }])(
  'with the fault %o nothing is sent twice, nobody is told wrong, and a look into Sent settles it',
  async (fault) => {
    const { gmail, mailbox, source } = await connectedSource()
    mailbox.add({ subject: 'attempt-1', folder: 'sentitems' })
    gmail.fault = () => fault
    const outcome = await source.send(message).then(() => 'sent', outcomeOf)
    gmail.fault = () => null
    const isRefused = typeof fault === 'object' && fault?.status === 400
    expect(outcome).toBe(fault === null ? 'sent' : isRefused ? 'refused' : 'uncertain')

    const [delivered, ...more] = mailbox.deliveries
    expect(more).toEqual([])
    expect(delivered !== undefined).toBe(fault === null || fault === 'answer lost')
    const found = await source.findSentAttempt('attempt-1')
    expect(found).toEqual(delivered ? { status: 'sent', remoteMessageId: delivered.id } : null)
  },
)

/** As the send timer reads a failure. */
function outcomeOf(error: unknown): string {
  if (error instanceof NotSentError) return 'not sent'
  return error instanceof GmailError && error.status < 500 && error.status !== 408 ? 'refused' : 'uncertain'
}
