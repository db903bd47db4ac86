/*
 * Feeds damaged, oversized, encrypted and slow input to `fileText` and the XML text functions, and
 * checks the words that come out. The forged archives start from a valid ZIP in which `forged`
 * overwrites a single number, so such a case differs from a readable file in one field.
 * `outcomeOf` turns a failure into its words, so that refusals and partial texts are compared in
 * the same way.
 */
import { threadMs } from '@tolvane/testkit/thread-time.ts'
import { expect, test } from 'vitest'
import { safeFailure } from './failure-words.ts'
import { fileText } from './file-text.ts'
import { pdfOf, zipOf } from './testing/test-files.ts'
import { decodeEntities, xmlText } from './xml-text.ts'

const DAMAGED = 'invalid, damaged, or unsupported file.'
const TOO_LARGE = 'archive exceeds safe expansion limits.'
const ENCRYPTED = 'encrypted or password-protected file.'

const outcomeOf = (filename: string, bytes: Uint8Array) => fileText(filename, bytes, 0).catch(safeFailure)

const DIRECTORY = 'PK\x01\x02'
const END = 'PK\x05\x06'

/** A copy of the archive with one number overwritten: at `offset` of the last record that begins with `signature`. */
function forged(archive: Buffer, signature: string, offset: number, value: number, length = 4): Buffer {
  // `small` serves many cases, so the number goes into a copy. The search starts at the end: in
  // `small`, DIRECTORY finds the entry of b.txt and leaves that of a.txt as it was.
  const copy = Buffer.from(archive)
  copy.writeUIntLE(value, copy.lastIndexOf(signature, undefined, 'latin1') + offset, length)
  return copy
}

const small = zipOf({ 'a.txt': 'hello', 'b.txt': 'x'.repeat(100_000) })

// Declared sizes count together: a.txt has 5 bytes, so 64 MB - 4 for b.txt makes 64 MB + 1.
test.each<[string, Buffer, string]>([
  ['no archive', Buffer.from('hello'), DAMAGED],
  ['the end cut off', small.subarray(0, -1), DAMAGED],
  ['a directory outside the file', forged(small, END, 16, 1_000_000), DAMAGED],
  ['a directory that is none', forged(small, END, 16, 0), DAMAGED],
  ['more entries than there are', forged(small, END, 10, 3, 2), DAMAGED],
  ['a name longer than the directory', forged(small, DIRECTORY, 28, 60_000, 2), DAMAGED],
  ['an entry longer than the directory', forged(small, DIRECTORY, 30, 60_000, 2), DAMAGED],
  ['too many entries', forged(small, END, 10, 5001, 2), TOO_LARGE],
  ['a ZIP64 directory', forged(small, END, 16, 0xffffffff), TOO_LARGE],
  ['a ZIP64 entry', forged(small, DIRECTORY, 24, 0xffffffff), TOO_LARGE],
  ['64 MB and one byte', forged(small, DIRECTORY, 24, 64 * 1024 * 1024 - 4), TOO_LARGE],
])('an archive with %s is refused', async (_name, archive, words) => {
  expect(await outcomeOf('a.zip', archive)).toBe(words)
  expect(await outcomeOf('a.xlsx', archive)).toBe(words)
})

test('a member that unpacks to more than it declares fails', async () => {
  // b.txt now declares 10 bytes but holds 100,000. In a ZIP only that member is lost.
  const bomb = forged(small, DIRECTORY, 24, 10)
  expect(await outcomeOf('a.zip', bomb)).toBe(
    `File: a.txt (5 B)\nhello\n\nFile: b.txt (10 B)\n[Not extracted: ${DAMAGED}]`,
  )
  // Here the false size is that of the picture, which holds no text, and the document is refused
  // all the same.
  const document = forged(
    zipOf({ 'word/document.xml': 'text', 'word/media/a.png': 'x'.repeat(9999) }),
    DIRECTORY,
    24,
    10,
  )
  for (const filename of ['a.docx', 'a.pptx', 'a.xlsx']) expect(await outcomeOf(filename, document)).toBe(DAMAGED)
})

test.each<[string, Buffer, string]>([
  ['a wrong checksum', forged(small, DIRECTORY, 16, 1), `[Not extracted: ${DAMAGED}]`],
  [
    'no content where it should be',
    forged(small, DIRECTORY, 42, 1),
    '[Not extracted: archive member was unavailable.]',
  ],
  [
    'too much content',
    forged(small, DIRECTORY, 24, 12 * 1024 * 1024 + 1),
    '[Not extracted: expanded file is larger than 12 MB.]',
  ],
])('a member with %s leaves the others readable', async (_name, archive, note) => {
  // An empty line parts the blocks, so the first is a.txt and the second the changed b.txt.
  const [first, second] = (await outcomeOf('a.zip', archive)).split('\n\n')
  expect(first).toBe('File: a.txt (5 B)\nhello')
  expect(second).toContain(note)
})

test('encrypted files are called so', async () => {
  // Only b.txt is marked as encrypted, yet a.txt isn't shown either.
  const archive = forged(small, DIRECTORY, 8, 1, 2)
  expect(await outcomeOf('a.zip', archive)).toBe('[Archive is encrypted; contents not extracted.]')
  for (const filename of ['a.docx', 'a.pptx', 'a.xlsx']) expect(await outcomeOf(filename, archive)).toBe(ENCRYPTED)
  const key = `<${'00'.repeat(32)}>`
  const locked = pdfOf(['secret'], `/ID[${key}${key}]/Encrypt<</Filter/Standard/V 1/R 2/P -4/O${key}/U${key}>>`)
  expect(await outcomeOf('a.pdf', locked)).toBe(ENCRYPTED)
})

test('a reference to no character fails the document', async () => {
  // 1114112 is 0x110000, one past the last code point, so `String.fromCodePoint` throws.
  expect(await outcomeOf('a.docx', zipOf({ 'word/document.xml': 'x &#1114112;' }))).toBe(DAMAGED)
  // The pattern ignores case but the lookup of names doesn't, so `&LT;` stays. Text is decoded
  // once: `&amp;lt;` gives `&lt;`, not `<`.
  expect(decodeEntities('&LT; &lt &nbsp; &#X41;&#65; &amp;lt;')).toBe('&LT; &lt &nbsp; AA &lt;')
})

/** Each takes minutes with patterns that look for an end again from every beginning. */
test.each(['<', '<w:t', '<>', ' ', '\t ', '&#1', '&#x', '\n', '&'])('no document holds the reader up: %j', (piece) => {
  // About two million characters for any piece, such as 500,000 times `<w:t`.
  const many = piece.repeat(2_000_000 / piece.length)
  expect(threadMs(() => xmlText(many, 'word'))).toBeLessThan(5000)
  // Between `>` and `x` a run of blanks is out of reach of `trim`.
  expect(threadMs(() => xmlText(`>${many}x`, 'presentation'))).toBeLessThan(5000)
})
