import { expect, test } from 'vitest'
import { attachmentParts, attachmentText, filenameOf, hasFiles, inlineImageParts } from './gmail-attachments.ts'
import type { GmailPart } from './gmail-records.ts'

function part(filename: string, headers: Record<string, string> = {}, rest: GmailPart = {}): GmailPart {
  return { filename, headers: Object.entries(headers).map(([name, value]) => ({ name, value })), ...rest }
}

const INLINE = { 'content-disposition': 'INLINE; filename="x"' }
const notes = part('notes.txt', {}, { mimeType: 'text/plain', body: { size: 5, attachmentId: 'n' } })
const logo = part('logo.png', { ...INLINE, 'Content-Id': ' <Logo@1> ' }, { mimeType: 'Image/PNG; name=logo.png' })
const scan = part('scan.pdf', INLINE)
const photo = part('photo.png', { 'Content-Disposition': 'attachment' }, { mimeType: 'image/png' })
const html = (text: string): GmailPart => ({
  mimeType: 'text/html',
  body: { size: text.length, data: Buffer.from(text).toString('base64url') },
})
const page = part('', { 'Content-ID': '<page>' }, html('<img src="CID:logo@1">'))
const root: GmailPart = { parts: [{ parts: [page, logo, scan] }, photo, part(' \n'), notes] }

test('named files count, but for pictures shown in the text', () => {
  expect(attachmentParts(root)).toEqual([scan, photo, notes])
})

test('a picture that is too large for the text is a file', () => {
  const picture = (size: number) => ({ ...logo, body: { size, attachmentId: 'p' } })
  const [shown, large] = [picture(2 * 1024 * 1024), picture(2 * 1024 * 1024 + 1)]
  expect(attachmentParts({ parts: [{ parts: [page, shown, large] }] })).toEqual([large])
})

test('photos that find no room in the text are files', () => {
  const photos = [1.9, 1.9, 1.9, 1.9, 0.1, 0.4].map((megabytes, number) =>
    part(
      `IMG_${number}.jpeg`,
      { ...INLINE, 'Content-ID': `<${number}>` },
      { mimeType: 'image/jpeg', body: { size: megabytes * 1024 * 1024, attachmentId: `${number}` } },
    ),
  )
  const letter = html(photos.map((_, number) => `<img src="cid:${number}">`).join(''))
  expect(attachmentParts({ parts: [letter, ...photos] })).toEqual([photos[3], photos[5]])
})

test('a picture of a kind that the text never shows is a file', () => {
  const pictures = ['image/jpeg', 'image/heic', 'image/jpg'].map((mimeType) =>
    part('IMG_1', { ...INLINE, 'Content-ID': '<1>' }, { mimeType, body: { size: 9, attachmentId: mimeType } }),
  )
  expect(attachmentParts({ parts: [html('<img src="cid:1">'), ...pictures] })).toEqual(pictures.slice(1))
})

test('what lies beside the text is a file, also without a name', () => {
  const bytes = { body: { attachmentId: 'x', size: 5 } }
  const mail = (subject: string): GmailPart => ({
    ...{ mimeType: 'message/rfc822', ...bytes },
    parts: [
      part('', { Subject: subject }, { mimeType: 'multipart/mixed', parts: [{ mimeType: 'image/png', ...bytes }] }),
    ],
  })
  const letter = { mimeType: 'text/plain', ...bytes }
  const fax = { mimeType: 'image/tiff', ...bytes }
  const shown = part('', { 'Content-ID': '<logo>' }, { mimeType: 'image/png', ...bytes })
  const snapshot = part('IMG_1.jpeg', INLINE, { mimeType: 'image/jpeg', ...bytes })
  const signature = part('smime.p7s', {}, { mimeType: 'application/pkcs7-signature', ...bytes })
  const link = { mimeType: 'application/pdf', body: { size: 0 } }
  const parts = [html('<img src=cid:logo>'), mail('Offer'), fax, shown, snapshot, link, mail(' ')]
  const signed = { mimeType: 'multipart/signed', parts: [{ mimeType: 'multipart/mixed', parts }, signature] }
  expect(attachmentParts(signed).map(filenameOf)).toEqual(['Offer.eml', 'attachment', 'IMG_1.jpeg', 'attachment.eml'])
  expect(hasFiles(signed)).toBe(true)

  const returned = { mimeType: 'message/rfc822', ...bytes, parts: [{ parts: [letter, part('offer.pdf', {}, bytes)] }] }
  // Only HTML shows pictures.
  expect(attachmentParts({ mimeType: 'multipart/mixed', parts: [letter, shown] })).toEqual([shown])

  const bounce = {
    mimeType: 'multipart/report',
    parts: [letter, part('icon.png'), { mimeType: 'message/delivery-status', ...bytes }, returned],
  }
  expect(attachmentParts(bounce)).toEqual([])
  expect([bounce, { mimeType: 'multipart/signed', parts: [letter, signature] }].map(hasFiles)).toEqual([false, false])
})

test.each<[string, GmailPart, string[]]>([
  ['a text that names one', html('<div style="background: url(cid:Bg)">Hello</div><img src=\'cid:a@b\'>'), ['c.jpg']],
  ['a text that names none', html('<p>The scan is attached.</p>'), ['a.jpg', 'bg.jpg', 'c.jpg']],
  ['plain text', { ...html('cid:a@b'), mimeType: 'text/plain' }, ['a.jpg', 'bg.jpg', 'c.jpg']],
  ['a text that is yet to be fetched', { mimeType: 'text/html', body: { size: 5, attachmentId: 't' } }, []],
])('inline pictures are files unless the text shows them: %s', (_, text, files) => {
  const picture = (name: string, id: string) =>
    part(
      name,
      { ...INLINE, 'Content-ID': `<${id}>` },
      { mimeType: 'image/jpeg', body: { size: 9, attachmentId: name } },
    )
  const parts = [text, picture('a.jpg', 'A@b'), picture('bg.jpg', 'bg'), picture('c.jpg', 'c')]
  for (const mimeType of ['multipart/mixed', 'multipart/related'])
    expect(attachmentParts({ mimeType, parts }).map(filenameOf)).toEqual(files)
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
