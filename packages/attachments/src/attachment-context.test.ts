import type { AttachmentInput } from '@tolvane/core/attachment-input.ts'
import { expect, test } from 'vitest'
import { attachmentContext } from './attachment-context.ts'
import { pdfOf, zipOf } from './testing/test-files.ts'

const MB = 1024 * 1024
const MARK = '\n[…attachment content truncated]'

function file(
  filename: string,
  content: string | Uint8Array | null,
  rest: Partial<AttachmentInput> = {},
): AttachmentInput {
  return { filename, load: async () => (content === null ? null : Buffer.from(content)), ...rest }
}

const neverLoaded = async () => {
  throw new Error('this file must not be fetched')
}

const failing = (message: string) => async () => {
  throw new Error(message)
}

test('each file is named, and those that can be read are read', async () => {
  const files = [
    file('Invoice.PDF', pdfOf(['Total 12']), { mimeType: 'application/pdf', size: 1536 }),
    file('a\r\nb.txt ', 'hello', { size: 0 }),
    file('list.zip', zipOf({ 'c.csv': 'x;y' })),
  ]
  const text = [
    'Attachment: Invoice.PDF (application/pdf, 2 KB)\nPage 1:\nTotal 12',
    'Attachment: a b.txt (txt)\nhello',
    'Attachment: list.zip (zip)\nFile: c.csv (3 B)\nx;y',
  ].join('\n\n')
  expect(await attachmentContext(files)).toBe(text)
  expect(await attachmentContext(files)).toBe(text)
  expect(await attachmentContext([])).toBeNull()
})

test.each<[AttachmentInput, string]>([
  [
    file('', '', { load: neverLoaded }),
    'attachment (unknown type)\n[Listed only: this file type has no safe text extractor.]',
  ],
  [
    file('.bashrc', '', { load: neverLoaded }),
    '.bashrc (unknown type)\n[Listed only: this file type has no safe text extractor.]',
  ],
  [
    file('report.xlsm', '', { load: neverLoaded, size: 1048575 }),
    'report.xlsm (xlsm, 1024 KB)\n[Listed only: executable, script, or macro-enabled file.]',
  ],
  [
    file('a.txt', '', { load: neverLoaded, size: 12 * MB + 1 }),
    'a.txt (txt, 12.0 MB)\n[Not extracted: file is larger than 12 MB.]',
  ],
  [file('a.txt', 'read', { size: 12 * MB }), 'a.txt (txt, 12.0 MB)\nread'],
  [
    file('a.txt', Buffer.alloc(12 * MB + 1), { size: 1310720 }),
    'a.txt (txt, 1.3 MB)\n[Not extracted: file is larger than 12 MB.]',
  ],
  [file('a.txt', null), 'a.txt (txt)\n[Not extracted: attachment data was unavailable.]'],
  [file('a.txt', '', { load: failing('503') }), 'a.txt (txt)\n[Not extracted: invalid, damaged, or unsupported file.]'],
  [
    file('a.txt', '', { load: failing('Encrypted') }),
    'a.txt (txt)\n[Not extracted: encrypted or password-protected file.]',
  ],
  [file('a.zip', 'hello'), 'a.zip (zip)\n[Not extracted: invalid, damaged, or unsupported file.]'],
])('%o', async (attachment, section) => {
  expect(await attachmentContext([attachment])).toBe(`Attachment: ${section}`)
})

test('ten files are listed, in at most 20,000 characters', async () => {
  const many = Array.from({ length: 11 }, (_, index) => file(`${index}.png`, null))
  expect((await attachmentContext(many))?.split('\n\n').slice(9)).toEqual([
    'Attachment: 9.png (png)\n[Listed only: this file type has no safe text extractor.]',
    '[Only the first 10 attachments are listed.]',
  ])
  const long = await attachmentContext([file('a.txt', 'a'.repeat(14_001)), file('b.txt', 'b'.repeat(14_001))])
  expect(long).toContain(`a${MARK}\n\nAttachment: b.txt`)
  expect(long).toHaveLength(20_000 + MARK.length)
})

test('no character is cut in half', async () => {
  const text = await attachmentContext([file('a.txt', `x${'😀'.repeat(7000)}`)])
  expect(text).toContain(`😀${MARK}`)
})
