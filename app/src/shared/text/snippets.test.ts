import { expect, test } from 'vitest'
import { cleanSnippet, decodeHtmlEntities } from './snippets.ts'

test('decodes only references that end with a semicolon', () => {
  expect(decodeHtmlEntities('It&#39;s R&amp;D &#x2014; a&b &copy 2026 &nosuch; &#39')).toBe(
    "It's R&D — a&b &copy 2026 &nosuch; &#39",
  )
})

test.each([
  ['------------ Your order ------------', 'Your order'],
  ['==== a **** b ···· c', 'a b c'],
  ['-- Ana ...  and\n\t more', '-- Ana ... and more'],
  [`see ${'x'.repeat(40)} ${'x'.repeat(41)} end`, `see ${'x'.repeat(40)} … end`],
  [
    `いつもお世話になっております。株式会社ケストレルの田中です。納品日の件、https://kestrel.example/${'x'.repeat(20)}をご覧ください。`,
    'いつもお世話になっております。株式会社ケストレルの田中です。納品日の件、…をご覧ください。',
  ],
  ['…the &quot;invoice&quot; of March…', '…the "invoice" of March…'],
])('the snippet %j', (snippet, text) => {
  expect(cleanSnippet(snippet)).toBe(text)
})
