import { expect, test } from 'vitest'
import type { ComposePreviewView } from '#shared/views/compose.ts'
import { previewLine, previewReveal } from './preview-rules.ts'

const NOTHING: ComposePreviewView = { signature: '', quoteHeader: null, quoteExcerpt: null, providerQuotes: true }

test.each<[Partial<ComposePreviewView>, ReturnType<typeof previewLine>]>([
  [{}, { text: 'No signature set', offerSignature: true, expandable: false, note: '' }],
  [{ signature: 'Mo' }, { text: 'Signature is added below', offerSignature: false, expandable: true, note: '' }],
  [
    { signature: ' \n', quoteHeader: 'Ana wrote:', providerQuotes: false },
    { text: 'Original message is added below', offerSignature: true, expandable: true, note: '' },
  ],
  [
    { signature: 'Mo', quoteHeader: 'Ana wrote:' },
    {
      text: 'Signature and original message are added below',
      offerSignature: false,
      expandable: true,
      note: 'Outlook adds the original message; preview is approximate',
    },
  ],
])('the line under the text, %#', (preview, line) => {
  expect(previewLine({ ...NOTHING, ...preview })).toEqual(line)
})

test('what was expanded ends clear of the foot', () => {
  expect(previewReveal(60.4, false)).toEqual({
    scrollMarginBottom: 61,
    options: { block: 'nearest', behavior: 'smooth' },
  })
  expect(previewReveal(0, true)).toEqual({ scrollMarginBottom: 0, options: { block: 'nearest', behavior: 'auto' } })
})
