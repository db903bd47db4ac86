import { expect, test } from 'vitest'
import { messageBody } from './message-body.ts'

test.each([
  ['Here&#39;s your <b>order</b> &amp; receipt.', "Here's your order & receipt."],
  ['<p>One</p><br><i>two</i>', 'One\n\ntwo'],
  ['<SPAN class="a" style=\'b\'>One</span><font color="red"> two</font >', 'One two'],
  ['<a style="x" href="https://a.example">Go</a> <a>there</a>', 'Go ( https://a.example ) there'],
  ['<a href="https://a.example"><b>Go</b></a>', 'Go'],
  ['[cid:logo@a] One\n[CID:b]\t two', 'One\ntwo'],
  ['One\n\n \n\t\n\n\nTwo\n\nThree', 'One\n\nTwo\n\nThree'],
  ['&lt;b&gt;', '<b>'],
  ...['if a < b and c > d', 'a<b and b>c', 'Ana <ana@example.com>, <id-1@mail>', '<pre> <img src="x"> <p hidden>'].map(
    (text) => [text, text],
  ),
])('the body %j reads %j', (bodyText, text) => {
  expect(messageBody({ bodyText, preview: 'Preview' })).toEqual({ text, source: 'body' })
})

test('without a body there is the preview, and without that a sentence', () => {
  const bodyText = ' <p><b></b></p>[cid:a]<br/>&nbsp;'
  expect(messageBody({ bodyText, preview: ' It&#39;s <b> ' })).toEqual({ text: "It's <b>", source: 'preview' })
  expect(messageBody({ bodyText: null, preview: ' ' })).toEqual({
    text: 'No message text was stored for this one.',
    source: 'none',
  })
})
