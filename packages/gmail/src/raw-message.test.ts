import type { OutgoingMessage } from '@tolvane/core/mail-source.ts'
import { expect, test } from 'vitest'
import { formatAddress } from './mime-headers.ts'
import { buildRawMessage } from './raw-message.ts'

const written = async (message: OutgoingMessage) => (await buildRawMessage(message)).text()

const message: OutgoingMessage = {
  from: { name: 'Ana Lindqvist', address: 'ana@x.example' },
  to: [{ name: 'Ortega, Bea', address: 'bea@x.example' }, { address: ' cem@x.example ' }, { name: 'No address' }],
  subject: 'Offer',
  bodyText: 'Grüße\nAna',
  attemptId: '3f2a8c1e-0d54-4b0b-9d3c-6a1f7e2b9c10',
}

const body = { ownHtml: '<p>own</p>', html: '<p>Grüße</p>\n', text: 'Grüße\rAna\r\n' }
const SEED = 'M2YyYThjMWUtMGQ1NC00YjBiLTlkM2MtNmEx'

const HEADERS = [
  'From: Ana Lindqvist <ana@x.example>',
  'To: "Ortega, Bea" <bea@x.example>, cem@x.example',
  'Subject: Offer',
  'MIME-Version: 1.0',
  'Message-ID: <3f2a8c1e-0d54-4b0b-9d3c-6a1f7e2b9c10@tolvanemail.invalid>',
]

const PLAIN_TEXT = ['Content-Type: text/plain; charset="UTF-8"', 'Content-Transfer-Encoding: 8bit', '', 'Grüße\nAna']

const ALTERNATIVES = [
  'Content-Type: multipart/alternative;',
  ` boundary="tolvane-alt_${SEED}"`,
  '',
  `--tolvane-alt_${SEED}`,
  'Content-Type: text/plain; charset="UTF-8"',
  'Content-Transfer-Encoding: base64',
  '',
  Buffer.from('Grüße\r\nAna\r\n').toString('base64'),
  `--tolvane-alt_${SEED}`,
  'Content-Type: text/html; charset="UTF-8"',
  'Content-Transfer-Encoding: base64',
  '',
  Buffer.from('<p>Grüße</p>\r\n').toString('base64'),
  `--tolvane-alt_${SEED}--`,
]

const attachments = [
  { filename: 'Grüße "1".txt', mimeType: 'text/plain; charset=utf-8', content: Buffer.alloc(58, 'x') },
  { filename: ' \r\n ', mimeType: 'text/html\r\nBcc: eve@x.example', content: Buffer.alloc(57, 'x') },
]

const MIXED = ['Content-Type: multipart/mixed;', ` boundary="tolvane_${SEED}"`, '', `--tolvane_${SEED}`]
const LINE = 'eHh4'.repeat(19)
const FILES = [
  `--tolvane_${SEED}`,
  'Content-Type: text/plain; name="=?UTF-8?B?R3LDvMOfZSAiMSIudHh0?="',
  'Content-Disposition: attachment; filename="=?UTF-8?B?R3LDvMOfZSAiMSIudHh0?="',
  'Content-Transfer-Encoding: base64',
  '',
  LINE,
  'eA==',
  `--tolvane_${SEED}`,
  'Content-Type: application/octet-stream; name="attachment"',
  'Content-Disposition: attachment; filename="attachment"',
  'Content-Transfer-Encoding: base64',
  '',
  LINE,
  `--tolvane_${SEED}--`,
  '',
]

test.each([
  ['plain text', {}, [...HEADERS, ...PLAIN_TEXT]],
  ['text and HTML', { body }, [...HEADERS, ...ALTERNATIVES, '']],
  ['plain text and files', { attachments }, [...HEADERS, ...MIXED, ...PLAIN_TEXT, ...FILES]],
  ['text, HTML and files', { body, attachments }, [...HEADERS, ...MIXED, ...ALTERNATIVES, ...FILES]],
])('a mail of %s, byte for byte', async (_, content, lines) => {
  expect(await written({ ...message, ...content })).toBe(lines.join('\r\n'))
})

test('pictures of the page go along beside it, each once', async () => {
  const [png, jpeg] = [Buffer.from('89504e470d0a1a0a0000', 'hex'), Buffer.alloc(58, 'x')]
  const image = (type: string, content: Buffer) => `<img src="data:${type};base64,${content.toString('base64')}">`
  const html = `<p>1</p>${image('image/png', png)}${image('image/jpeg', jpeg)}${image('image/png', png)}`
  const mail = await written({ ...message, body: { ...body, html } })
  const id = (number: number) => `picture${number}_${SEED}@tolvanemail.invalid`
  const related = [
    `--tolvane-alt_${SEED}`,
    'Content-Type: multipart/related;',
    ` boundary="tolvane-rel_${SEED}"`,
    '',
    `--tolvane-rel_${SEED}`,
    'Content-Type: text/html; charset="UTF-8"',
    'Content-Transfer-Encoding: base64',
    '',
    ...(Buffer.from(`<p>1</p><img src="cid:${id(1)}"><img src="cid:${id(2)}"><img src="cid:${id(1)}">`)
      .toString('base64')
      .match(/.{1,76}/g) ?? []),
    `--tolvane-rel_${SEED}`,
    'Content-Type: image/png; name="picture1.png"',
    'Content-Disposition: inline; filename="picture1.png"',
    `Content-ID: <${id(1)}>`,
    'Content-Transfer-Encoding: base64',
    '',
    png.toString('base64'),
    `--tolvane-rel_${SEED}`,
    'Content-Type: image/jpeg; name="picture2.jpeg"',
    'Content-Disposition: inline; filename="picture2.jpeg"',
    `Content-ID: <${id(2)}>`,
    'Content-Transfer-Encoding: base64',
    '',
    LINE,
    'eA==',
    `--tolvane-rel_${SEED}--`,
    `--tolvane-alt_${SEED}--`,
    '',
  ]
  expect(mail).toBe([...HEADERS, ...ALTERNATIVES.slice(0, 8), ...related].join('\r\n'))
})

test('an answer names the mail it answers, and every recipient stands in its list', async () => {
  const answer = { cc: [{ address: 'c@x.example' }], bcc: [{ address: 'd@x.example' }], inReplyTo: '<1@x.example>' }
  const mail = await written({
    ...message,
    ...answer,
    subject: 'Re: Angebot — neu',
    to: [],
    attemptId: undefined,
  })
  expect(mail.split('\r\n').slice(1, 7)).toEqual([
    'Cc: c@x.example',
    'Bcc: d@x.example',
    'Subject: =?UTF-8?B?UmU6IEFuZ2Vib3Qg4oCUIG5ldQ==?=',
    'MIME-Version: 1.0',
    'In-Reply-To: <1@x.example>',
    'References: <1@x.example>',
  ])
})

test('a long line of recipients goes on below, between two of them', async () => {
  const to = Array.from({ length: 200 }, (_, index) => ({
    name: `Reader ${index}`,
    address: `reader${index}@x.example`,
  }))
  const mail = await written({ ...message, to })
  expect(Math.max(...mail.split('\r\n').map((line) => line.length))).toBeLessThanOrEqual(998)
  const header = mail.replaceAll('\r\n ', ' ').split('\r\n')[1]
  expect(header).toBe(`To: ${to.map(({ name, address }) => `${name} <${address}>`).join(', ')}`)
})

test.each(['message/rfc822', 'Multipart/Mixed'])('a file of type %s goes along as a mere file', async (mimeType) => {
  const mail = await written({ ...message, attachments: [{ filename: 'a.eml', mimeType, content: Buffer.from('A') }] })
  expect(mail).toContain('Content-Type: application/octet-stream; name="a.eml"')
})

test.each([
  ['Bea Ortega', 'Bea Ortega <b@x.example>'],
  ['Ortega, Béa', '=?UTF-8?B?T3J0ZWdhLCBCw6lh?= <b@x.example>'],
  ['Bea "B" \\', '"Bea \\"B\\" \\\\" <b@x.example>'],
  [' Bea \t\r\n \n  Ortega\n', 'Bea Ortega <b@x.example>'],
  [' \n', 'b@x.example'],
])('the name %j stands safely beside its address', (name, written) => {
  expect(formatAddress({ name, address: 'b@x.example' })).toBe(written)
})

const newline = { subject: 'a\rb', attemptId: 'a\nb', inReplyTo: 'a\nb' }

test.each([
  [{ ...newline, to: [{ address: 'a@x.example,b@x.example' }] }, 'a recipient address is not a single mailbox.'],
  [{ ...newline, to: [], bcc: [{ address: 'a b@x.example' }] }, 'a recipient address is not a single mailbox.'],
  [{ ...newline, to: [{ name: 'Bea', address: ' ' }] }, 'no recipient.'],
  [newline, 'subject contains a newline.'],
  [{ ...newline, subject: '' }, 'attempt id contains a newline.'],
  [{ ...newline, subject: '', attemptId: undefined }, 'In-Reply-To contains a newline.'],
])('%o is refused', async (fields, reason) => {
  await expect(buildRawMessage({ ...message, ...fields })).rejects.toThrow(reason)
})
