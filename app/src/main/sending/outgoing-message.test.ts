import type { ComposeMode, ProviderMessageState } from '@tolvane/core/mail-source.ts'
import { expect, test } from 'vitest'
import type { ComposeSourceRow } from './compose-source.ts'
import { buildOutgoingMessage } from './outgoing-message.ts'

const source: ComposeSourceRow = {
  id: 'question',
  thread_id: 't',
  from_name: 'Ana',
  from_address: 'ana@example.com',
  reply_to_json: '[]',
  to_json: '[]',
  cc_json: '[{"address":"cem@example.com"}]',
  subject: 'Offer',
  body_text: 'Question: how much?\n\nAna',
  body_rich_json: null,
  received_at: '2026-03-02T08:30:00Z',
  is_from_me: 0,
}

const message = (messageId: string): ProviderMessageState => ({
  messageId,
  remoteId: `remote ${messageId}`,
  internetMessageId: `<${messageId}@example.com>`,
  isRead: true,
  isFromMe: false,
  locations: [],
})

/** Of the question, as somebody pasted it. */
const COPY = `---------- Forwarded message ----------
From: Ana <ana@example.com>
Date: Mon, Mar 2, 2026 at 5:30 PM
Subject: Offer

Question: how much?

Ana`

const input = (mode: ComposeMode) => ({
  draft: {
    mode,
    to: [{ address: 'ben@example.com' }],
    cc: [],
    bcc: [],
    subject: 'Re: Offer',
    bodyText: `Ten.\n\n${COPY}`,
    sendAttemptId: 'attempt',
    providerMessageId: null,
  },
  from: { address: 'me@example.com' },
  source,
  conversation: {
    threadId: 't',
    remoteThreadId: 'remote t',
    accountId: 'a',
    localMarkedUnread: false,
    messages: ['greeting', 'question', 'follow-up'].map(message),
  },
  signature: 'Me',
  attachments: [],
})

test.each(['reply', 'reply_all', 'nudge'] as const)(
  'a %s answers and quotes the message it was written for',
  (mode) => {
    const { body, ...sent } = buildOutgoingMessage(input(mode))
    expect(sent).toEqual({
      mode,
      from: { address: 'me@example.com' },
      to: [{ address: 'ben@example.com' }],
      cc: [],
      bcc: [],
      subject: 'Re: Offer',
      bodyText: input(mode).draft.bodyText,
      attachments: [],
      attemptId: 'attempt',
      threadId: 'remote t',
      replyToMessageId: 'remote question',
      inReplyTo: '<question@example.com>',
    })
    expect(body?.text).toMatch(/\n\nMe\n\nOn .* wrote:\n> Question: how much\?\n>\n> Ana$/)
    expect(body?.ownHtml).not.toContain('wrote:')
  },
)

test('a forward carries the message once and answers nobody', () => {
  const { body, ...sent } = buildOutgoingMessage(input('forward'))
  expect(sent).toMatchObject({ bodyText: 'Ten.', cc: [], threadId: 'remote t', replyToMessageId: 'remote question' })
  expect(sent).not.toHaveProperty('inReplyTo')
  expect(body?.text).toMatch(/^Ten\.\n\nMe\n\n-+ Forwarded message -+\nFrom: Ana <ana@example\.com>\n/)
  expect(body?.html.match(/Forwarded message/g)).toHaveLength(1)
  expect(body?.html.match(/how much\?/g)).toHaveLength(1)
})

test('a copy need not have the same lines at its head', () => {
  const { draft, ...forward } = input('forward')
  const copy = COPY.replace(/ <.*|\nDate: .*/g, '').replaceAll('\n', '\r\n')
  const bodyText = `See below.\r\n\r\n${copy}`
  expect(buildOutgoingMessage({ ...forward, draft: { ...draft, bodyText } }).bodyText).toBe('See below.')
})

test.each([
  ['a copy of another message', COPY.replace('how much?', 'how many?')],
  ['words below the copy', `${COPY}\n\nThe price is too high.`],
  ['words in the copy', COPY.replace('Offer\n', 'Offer\n\nI marked the price.\n')],
  ['the line alone', 'See the ---------- Forwarded message ---------- below'],
])('a forward keeps %s', (_, bodyText) => {
  const { draft, ...forward } = input('forward')
  expect(buildOutgoingMessage({ ...forward, draft: { ...draft, bodyText } }).bodyText).toBe(bodyText)
  const withCopy = { ...draft, bodyText: `${bodyText}\n\n${COPY}\n` }
  expect(buildOutgoingMessage({ ...forward, draft: withCopy }).bodyText).toBe(bodyText)
})

test('what is not known is left out', () => {
  const fields = (message: object) => Object.keys(message).filter((field) => /threadId|reply|attempt/i.test(field))
  const reply = input('reply')
  const conversation = { ...reply.conversation, messages: [message('greeting')] }
  expect(fields(buildOutgoingMessage({ ...reply, conversation }))).toEqual(['attemptId', 'threadId'])
  const draft = { ...reply.draft, mode: 'new' as const, sendAttemptId: null }
  const plain = buildOutgoingMessage({ ...reply, draft, source: null, conversation: null })
  expect(fields(plain)).toEqual([])
  expect(plain.body?.html).toBe(plain.body?.ownHtml)
})
