import { expect, test } from 'vitest'
import { attachmentParts, attachmentText, inlineImageParts } from './gmail-attachments.ts'
import type { GmailPart } from './gmail-records.ts'

function part(filename: string, headers: Record<string, string> = {}, rest: GmailPart = {}): GmailPart {
  return { filename, headers: Object.entries(headers).map(([name, value]) => ({ name, value })), ...rest }
}

const INLINE = { 'content-disposition': 'INLINE; filename="x"' }
const notes = part('notes.txt', {}, { mimeType: 'text/plain', body: { size: 5, attachmentId: 'n' } })
const logo = part('logo.png', { ...INLINE, 'Content-Id': ' <Logo@1> ' }, { mimeType: 'Image/PNG; name=logo.png' })
const scan = part('scan.pdf', INLINE)
const photo = part('photo.png', { 'Content-Disposition': 'attachment' }, { mimeType: 'image/png' })
const page = part('', { 'Content-ID': '<page>' }, { mimeType: 'text/html' })
const root: GmailPart = { parts: [{ parts: [page, logo, scan] }, photo, part(' \n'), notes] }

test('named files count, but for pictures shown in the text', () => {
  expect(attachmentParts(root)).toEqual([scan, photo, notes])
})

test('images with an id can be shown in the text', () => {
  expect(inlineImageParts(root)).toEqual([{ part: logo, contentId: 'Logo@1', mimeType: 'image/png' }])
})

test('the text of a message is that of its files', async () => {
  const load = async (wanted: GmailPart) => (wanted === notes ? Buffer.from('hello') : null)
  expect(await attachmentText({ id: 'm', payload: root }, load)).toBe(
    [
      'Attachment: scan.pdf (pdf)\n[Not extracted: attachment data was unavailable.]',
      'Attachment: photo.png (image/png)\n[Listed only: this file type has no safe text extractor.]',
      'Attachment: notes.txt (text/plain, 5 B)\nhello',
    ].join('\n\n'),
  )
  expect(await attachmentText({ id: 'm' }, load)).toBeNull()
})
