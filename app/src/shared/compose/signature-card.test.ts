import { expect, test } from 'vitest'
import { SIGNATURE_MAX_CHARS } from './signature.ts'
import { signatureChanged, signatureImport, signatureStatusLine, textAfterSave, textOnLoad } from './signature-card.ts'

const SAVED = 'Ana Keller\nKestrel Ltd'

test.each([
  [`${SAVED}\nBern`, true],
  [`  ${SAVED}`, true],
  ['', true],
  [`\n${SAVED}  \n\n`, false],
])('%j differs from what is saved: %s', (text, isChanged) => {
  expect(signatureChanged(text, SAVED)).toBe(isChanged)
  expect(signatureChanged(text, undefined)).toBe(false)
  expect(textOnLoad(SAVED, text)).toBe(isChanged ? text : SAVED)
})

test('what is typed during a save stays in the box', () => {
  expect(textAfterSave('Ana  ', 'Ana  ', 'Ana')).toBe('Ana')
  expect(textAfterSave('Ana K', 'Ana  ', 'Ana')).toBe('Ana K')
})

const REVIEW = 'Review it, then Save; nothing is stored until you do.'
const LONGEST = 'x'.repeat(SIGNATURE_MAX_CHARS)

test.each([
  [' \n ', undefined, 'Your Gmail signature is empty.'],
  [`${SAVED}  \n`, SAVED, 'Your Gmail signature matches the one saved.'],
  ['Ana\nBern', 'Ana\nBern', `Imported from Gmail. ${REVIEW}`],
  [`${LONGEST}\n\n\n`, LONGEST, `Imported from Gmail. ${REVIEW}`],
  [
    `${LONGEST}and more`,
    LONGEST,
    `Imported from Gmail and cut to 4,000 characters, the most a signature can hold. ${REVIEW}`,
  ],
])('an import is told as what it is', (imported, text, note) => {
  expect(signatureImport(imported, SAVED)).toEqual({ text, note })
})

test.each([
  [{ loading: true, note: 'Saved.', changed: true }, 'Loading signature…'],
  [{ loading: false, note: 'Saved.', changed: true }, 'Saved.'],
  [{ loading: false, note: '', changed: true }, 'Unsaved changes'],
  [{ loading: false, note: '', changed: false }, ''],
])('%j reads %j', (status, line) => {
  expect(signatureStatusLine(status)).toBe(line)
})
