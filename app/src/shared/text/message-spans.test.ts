import { expect, test } from 'vitest'
import { linkSpans, type MessageSpan, messageSpans } from './message-spans.ts'

const link = (href: string, label = href): MessageSpan => ({ href, label })
const bold = (text: string): MessageSpan => ({ text, bold: true })

test.each<[string, (string | MessageSpan)[]]>([
  ['', ['']],
  ['See https://a.example/x, please.', ['See ', link('https://a.example/x'), ',', ' please.']],
  [
    '<https://a.example>. <b https://a.example >',
    [link('https://a.example'), '.', ' <b ', link('https://a.example'), ' >'],
  ],
  ['( https://a.example )', ['( ', link('https://a.example'), ' )']],
  ['(https://a.example/x_(y))', ['(', link('https://a.example/x_(y)'), ')']],
  ['詳細はhttps://a.example/x。次へ', ['詳細は', link('https://a.example/x'), '。次へ']],
  ['*All of it*', [bold('All of it')]],
  ['*When:* now, *where:* here', [bold('When:'), ' now, ', bold('where:'), ' here']],
  ['*One**two* **three**', [bold('One'), bold('two'), ' ', bold('three')]],
  ['Card ****1234, *** new ***', ['Card ****1234, *** new ***']],
  ['*See https://a.example*', [bold('See '), link('https://a.example')]],
  ['2 * 3 * 4 and *.example.com', ['2 * 3 * 4 and *.example.com']],
  ['2*3*4 m, 2**3**4, *3*4', ['2*3*4 m, 2**3**4, *3*4']],
  ['*Total 5**200*', [bold('Total 5'), bold('200')]],
])('the spans of %j', (text, spans) => {
  expect(messageSpans(text)).toEqual(spans.map((span) => (typeof span === 'string' ? { text: span } : span)))
})

test.each([
  ['https://a.example/12345678901234567890123456789', 'https://a.example/12345678901234567890123456789'],
  ['https://www.a.example/orders/10442/details?token=0123456789abcdef', 'www.a.example/orders/10442/details…'],
  ['https://A.example:8080/a-path-that-is-longer-than-what-fits', 'a.example:8080/a-path-that-is-longer-than-what-…'],
  [`https://${'a'.repeat(50)}.example/x`, `${'a'.repeat(50)}.example…`],
  [`https://[${'a'.repeat(60)}`, `https://[${'a'.repeat(38)}…`],
])('%s is shown as %s', (href, label) => {
  expect(linkSpans(href)).toEqual([{ href, label }])
})
