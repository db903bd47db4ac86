import { expect, test } from 'vitest'
import { replaceElements, replaceTags } from './html-scan.ts'

const PIECES = ['<a', '<b', '</a>', '</b >', '</A', '</b', '>', '<', ' x="', '"', 'text', ' ', '<a>', '<ab>', '<b/>']

test('gives what plain patterns give, on any markup', () => {
  let seed = 1
  const below = (limit: number) => {
    seed = (seed * 48_271) % 2_147_483_647
    return seed % limit
  }
  for (let round = 0; round < 10_000; round++) {
    const html = Array.from({ length: below(16) }, () => PIECES[below(PIECES.length)]).join('')
    const elements = replaceElements(html, ['a', 'b'], ({ tagEnd, closing }) => `[${html.slice(tagEnd, closing)}]`)
    expect(elements, html).toBe(html.replace(/<(a|b)\b[^>]*>([\s\S]*?)<\/\1\s*>/gi, '[$2]'))
    expect(replaceTags(html, /<b\b[^>]*>/gi, '|'), html).toBe(html.replace(/<b\b[^>]*>/gi, '|'))
  }
})
