import { richMessageBody } from '@tolvane/core/text/rich-message.ts'
import { expect, test } from 'vitest'
import { composePreviewView } from './compose-preview.ts'
import type { QuoteSourceRow } from './quote.ts'

const source: QuoteSourceRow = {
  from_name: 'Ana',
  from_address: 'ana@example.com',
  received_at: '2026-08-19T07:41:00Z',
  subject: 'Offer',
  to_json: '[{"address":"me@example.com"},{"address":"  "},"Ben"]',
  body_text: '\n   \nHow much?  \n\n2\n3\n4\n5\n6\n7\n8',
  body_rich_json: null,
}
const reply = {
  mode: 'reply',
  source,
  signature: 'Me\nKestrel',
  provider: 'google',
  timeZone: 'Europe/Berlin',
} as const

test('a reply shows what Send adds below it', () => {
  expect(composePreviewView(reply)).toEqual({
    signature: 'Me\nKestrel',
    quoteHeader: 'On Wed, Aug 19, 2026 at 9:41 AM, Ana <ana@example.com> wrote:',
    quoteExcerpt: 'How much?\n\n2\n3\n4\n5',
    providerQuotes: false,
  })
  expect(composePreviewView({ ...reply, mode: 'forward', provider: 'microsoft' })).toMatchObject({
    quoteHeader: '---------- Forwarded message ----------',
    providerQuotes: true,
  })
})

test.each([
  ['a new message', { mode: 'new' }],
  ['a reply to nothing', { source: null }],
] as const)('%s quotes nothing', (_, draft) => {
  expect(composePreviewView({ ...reply, ...draft })).toMatchObject({ quoteHeader: null, quoteExcerpt: null })
})

test('the excerpt comes from the formatted text when there is no plain one', () => {
  const formatted = { ...source, body_text: ' \n', body_rich_json: JSON.stringify(richMessageBody('<p>Formatted</p>')) }
  expect(composePreviewView({ ...reply, source: formatted }).quoteExcerpt).toBe('Formatted')
  expect(composePreviewView({ ...reply, source: { ...formatted, body_rich_json: '{' } })).toMatchObject({
    quoteHeader: expect.stringContaining('wrote:'),
    quoteExcerpt: null,
  })
})

test('of an endless line the excerpt has the beginning', () => {
  const endless = { ...source, body_text: 'x'.repeat(2_000_000) }
  expect(composePreviewView({ ...reply, source: endless }).quoteExcerpt).toBe(`${'x'.repeat(4999)}…`)
})
