import { expect, test } from 'vitest'
import { fileText } from './file-text.ts'
import { paragraphs, pdfOf, workbookFile, zipOf } from './testing/test-files.ts'

const MARK = '\n[…attachment content truncated]'
const text = (filename: string, bytes: Uint8Array | string) => fileText(filename, Buffer.from(bytes), 0)

test.each<[string, string | Uint8Array, string]>([
  ['notes.txt', '\ufeffone\r\ntwo', 'one\ntwo'],
  ['page.HTM', '<p>one</p><p>two &amp; three</p>', 'one\n\ntwo & three'],
  ['data.xml', '<a>&lt;</a>', '<a>&lt;</a>'],
  ['a.csv', 'a\0b', '[Binary-looking content; text extraction refused.]'],
  ['full.log', 'x'.repeat(14_000), 'x'.repeat(14_000)],
  ['long.log', 'x'.repeat(14_001), 'x'.repeat(14_000) + MARK],
  ['one-percent.txt', Buffer.from(`\xff${'x'.repeat(99)}`, 'latin1'), `\ufffd${'x'.repeat(99)}`],
  ['more.txt', Buffer.from(`\xff${'x'.repeat(98)}`, 'latin1'), '[Content is not valid UTF-8 text.]'],
  ['photo.png', 'x', '[Listed only: this file type has no safe text extractor.]'],
])('plain text: %s', async (filename, bytes, expected) => {
  expect(await text(filename, bytes)).toBe(expected)
})

test('a workbook gives the cells as they are shown', async () => {
  expect(await text('plan.xlsx', workbookFile('plan.xlsx'))).toBe(
    [
      'Sheet: Plan A',
      'Name\t12.5\ttrue',
      '\ttwo lines\tbold',
      '0\t#DIV/0!',
      '2025-03-01\t2025-03-01 13:30\tsite',
      'wide',
      '',
      'Sheet: Empty',
      '(empty sheet)',
    ].join('\n'),
  )
})

test('a large workbook says what was left out', async () => {
  const blocks = (await text('large.xlsx', workbookFile('large.xlsx'))).split('\n\n')
  expect(blocks[0]).toBe(
    `Sheet: S1\n${'\t'.repeat(49)}50\nlast\n[Rows after 400 omitted.]\n[Columns after 50 omitted.]`,
  )
  expect(blocks.slice(-2)).toEqual(['Sheet: S12\n(empty sheet)', '[Sheets after 12 omitted.]'])
})

test('a workbook may name whole sheets as ranges, prefix its tags, and leave out where cells are', async () => {
  const main = 'xmlns:x="http://schemas.openxmlformats.org/spreadsheetml/2006/main"'
  const relation = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
  const all = 'A1:XFD1048576'
  const workbook = zipOf({
    'xl/workbook.xml':
      `<x:workbook ${main} xmlns:r="${relation}"><x:sheets><x:sheet name="S" sheetId="1" r:id="r1"/></x:sheets>` +
      '<x:definedNames><x:definedName name="all">S!$A$1:$XFD$1048576</x:definedName></x:definedNames></x:workbook>',
    'xl/_rels/workbook.xml.rels': `<Relationships><Relationship Id="r1" Type="${relation}/worksheet" Target="worksheets/sheet1.xml"/></Relationships>`,
    'xl/worksheets/sheet1.xml':
      `<x:worksheet ${main}><x:cols><x:col min="1" max="999999999"/></x:cols>` +
      '<x:sheetData><x:row r="1"><x:c r="B1"><x:v>7</x:v></x:c><x:c><x:v>8</x:v></x:c></x:row><x:row>' +
      '<x:c t="inlineStr"><x:is><x:t>漢</x:t><x:t>字</x:t><x:rPh><x:t>かんじ</x:t></x:rPh></x:is></x:c></x:row></x:sheetData>' +
      `<x:mergeCells><x:mergeCell ref="${all}"/></x:mergeCells>` +
      `<x:dataValidations><x:dataValidation type="list" sqref="${all}"/></x:dataValidations></x:worksheet>`,
  })
  expect(await text('report.xlsx', workbook)).toBe('Sheet: S\n\t7\t8\n漢字')
})

test('a PDF gives its pages, the first 40 of them', async () => {
  expect(await text('a.pdf', pdfOf(['One   two', '']))).toBe('Page 1:\nOne two\n\nPage 2:\n(no extractable text)')
  const blocks = (await text('b.pdf', pdfOf(Array.from({ length: 41 }, (_, index) => `p${index + 1}`)))).split('\n\n')
  expect(blocks.slice(-2)).toEqual(['Page 40:\np40', '[Pages after 40 omitted.]'])
})

test('a Word document gives its body first, then its other parts', async () => {
  const document = zipOf({
    'word/footer2.xml': paragraphs('w', 'foot 2'),
    'word/footer10.xml': paragraphs('w', 'foot 10'),
    'word/comments.xml': paragraphs('w', 'a comment'),
    'word/endnotes.xml': '',
    'word/document.xml':
      '<w:document><w:p><w:r><w:t>a</w:t></w:r><w:r><w:tab/><w:t xml:space="preserve">b &amp;lt; &#x26;</w:t><w:br/></w:r></w:p>' +
      `<w:p/>${paragraphs('w', '', '', '', '&amp;#60;')}</w:document>`,
  })
  expect(await text('a.docx', document)).toBe('a \tb &lt; &\n\n&#60;\n\nfoot 10\n\nfoot 2')
  expect(await text('b.docx', zipOf({ 'word/document.xml': '<w:p/>' }))).toBe('(no extractable text)')
  const changed =
    '<w:p><w:del><w:r><w:delText xml:space="preserve">100</w:delText></w:r></w:del><w:ins><w:r><w:t>200</w:t></w:r></w:ins>' +
    '<w:r><w:instrText>PAGE</w:instrText></w:r></w:p>'
  expect(await text('c.docx', zipOf({ 'word/document.xml': changed }))).toBe('200')
})

test('a presentation numbers its slides by their place', async () => {
  const presentation = zipOf({
    'ppt/slides/slide10.xml': paragraphs('a', 'ten', 'x<a:br/>y'),
    'ppt/slides/slide2.xml': '',
    'ppt/slides/slide1.xml': paragraphs('a', 'one'),
  })
  expect(await text('a.pptx', presentation)).toBe('Slide 1:\none\n\nSlide 3:\nten\nx\ny')
})

test('an archive gives each file, and those of an archive inside it', async () => {
  const innermost = zipOf({ 'c.txt': 'too deep' })
  const inner = zipOf({ 'b.txt': 'b', 'deeper.zip': innermost })
  const archive = zipOf({
    'folder/': '',
    '/..\\../notes.txt': 'hello',
    ' ': '',
    'run.exe': 'MZ',
    'damaged.pdf': 'x',
    'inner.zip': inner,
  })
  expect(await text('a.zip', archive)).toBe(
    [
      'File: notes.txt (5 B)\nhello',
      'File: archive member (0 B)\n[Listed only: this file type has no safe text extractor.]',
      'File: run.exe (2 B)\n[Listed only: executable, script, or macro-enabled file.]',
      'File: damaged.pdf (1 B)\n[Not extracted: invalid, damaged, or unsupported file.]',
      `File: inner.zip (${inner.length} B)\nFile: b.txt (1 B)\nb`,
      `File: deeper.zip (${innermost.length} B)\n[Archive depth limit reached; contents not extracted.]`,
    ].join('\n\n'),
  )
})

test('an archive lists 25 files, folders not counted', async () => {
  const named = (count: number, name: (index: number) => string) =>
    zipOf(Object.fromEntries(Array.from({ length: count }, (_, index) => [name(index), 'x'])))
  expect(await text('folders.zip', await named(30, (index) => `f${index}/`))).toBe('(empty archive)')
  const blocks = (await text('files.zip', await named(26, (index) => `f${index}.txt`))).split('\n\n')
  expect(blocks.slice(-2)).toEqual(['File: f24.txt (1 B)\nx', '[Only the first 25 archive entries are listed.]'])
})
