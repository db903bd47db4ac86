import { expect, test } from 'vitest'
import { htmlToText, readHtml, withImages } from './html-text.ts'
import { richMessageBodyFromJson } from './rich-message-stored.ts'

test.each([
  ['paragraphs', '<p>One\n   line</p><p>Two</p>', 'One line\n\nTwo'],
  ['blank lines', 'One<br><br><br><br><div></div>Two', 'One\n\nTwo'],
  ['two cells', '<table><tr><td>Total</td><td>53.19</td></tr></table>', 'Total\n53.19'],
  [
    'cells that are not closed',
    '<table><tr><td><b>Total</b> <td>53.19<td><td>EUR<tr><td>Tax</table><dl><dt>a<dd>b</dl>',
    '*Total*\n53.19\nEUR\n\nTax\n\na\nb',
  ],
  [
    'a statement, whose empty cells keep their place',
    '<table><tr><th><th>Debit<th>Credit<tr><td>1 May<td>200<td><tr><td>2 May<td> <td>50</table>',
    '–\nDebit\nCredit\n\n1 May\n200\n–\n\n2 May\n–\n50',
  ],
  [
    'a statement with a total, and one of two columns',
    '<table><tr><td>Day<td>Text<td>Debit<td>Credit<tr><td>1 May<td>Rent<td>850<td><tr><td colspan=2>Total<td><td>12</table>' +
      '<table><tr><th>Item<th>Price<tr><td>Mug<td></table><table><tr><td>Ana<td>Ben<tr><td>Cem<td></table>',
    'Day\nText\nDebit\nCredit\n\n1 May\nRent\n850\n–\n\nTotal\n–\n12\n\nItem\nPrice\n\nMug\n–\n\nAna\nBen\n\nCem',
  ],
  ['a list that never ends', '<ul><li>One</li><li>Two</li>Ana', '• One\n• Two\n\nAna'],
  ['a list', '<ul><li>One</li><li><p>Two</p></li></ul>', '• One\n• Two'],
  [
    'the numbers of a list',
    '<ol start=4><li>Four<ul><li>a</ul><li><p>Five</p></li></ol><ol type="a"><li>One</li><li value="4">Four</li></ol>',
    '4. Four\n• a\n5. Five\n\na. One\n\nd. Four',
  ],
  [
    'what was struck out, and raised figures',
    'Now <s> <b>900</b> EUR<br></s><span style="text-decoration:line-through">800</span> 750<sup>50</sup>, 20 m<sup>2</sup>, 1<sup>st</sup><del> </del> <s>19<sup>99</sup></s> 39<span style="vertical-align:super">99</span><p style="vertical-align:super">20</p><img> <a style="vertical-align:super">030 1234567</a>',
    'Now ~~*900* EUR~~\n~~800~~ 750⁵⁰, 20 m², 1st ~~19⁹⁹~~ 39⁹⁹\n\n20\n\n030 1234567',
  ],
  [
    'what was struck out in a link',
    '<a href="https://a.example">Kettle <s>$49</s> $39<sup>99</sup></a>',
    'Kettle ~~$49~~ $39⁹⁹ ( https://a.example )',
  ],
  [
    'answers between quoted lines',
    '<blockquote>Can you do 500?<blockquote><img src="cid:a"><p>600?<br><br>Or 700?</p></blockquote></blockquote>No.',
    '> Can you do 500?\n>\n> > 600?\n> >\n> > Or 700?\n\nNo.',
  ],
  [
    'the sender’s own words, indented',
    'Yes, if:<blockquote style="margin:0 0 0 40px;border:none;padding:0px"><div>500 a day</div></blockquote>' +
      "<blockquote style='border:none;border-left:solid #CCC 1.0pt'>600?</blockquote>" +
      '<blockquote type="cite" style="margin: 0px 0px 0px 40px; border: none; padding: 0px;">700?</blockquote>',
    'Yes, if:\n\n500 a day\n\n> 600?\n\n> 700?',
  ],
  [
    'a link',
    '<a class=x href="https://a.example/?a=1&amp;b=2">Register</a>',
    'Register ( https://a.example/?a=1&b=2 )',
  ],
  [
    'a link around an image',
    '<a href=\'HTTPS://a.example\'><img alt="Shop now"></a>',
    'Shop now ( HTTPS://a.example )',
  ],
  ['a link that is its own label', '<a href="https://a.example/x">https://a.example/x</a>', 'https://a.example/x'],
  ['a link without a label', '<a href=https://a.example><img src=x></a>', 'https://a.example'],
  [
    'links side by side without a label',
    '<a href="https://a.example/x"><img></a><a href="https://b.example"><img></a>',
    'https://a.example/x https://b.example',
  ],
  [
    'linked pictures from outside, by the addresses that no words lead to',
    '<a href="https://a.example/confirm?id=1"><img alt=""></a>Kestrel<table>' +
      '<tr><td><a href="https://a.example/1"><img></a><td><a href="https://a.example/1"><img></a>' +
      '<tr><td colspan=2><a href="https://a.example/2"><img></a><a href="https://a.example/shop"><img></a></table>' +
      '<a href="https://a.example/shop">Shop</a><a href="https://a.example/none"></a>',
    'https://a.example/confirm ( https://a.example/confirm?id=1 ) Kestrel\n\nhttps://a.example/1 https://a.example/2\n\nShop ( https://a.example/shop )',
  ],
  [
    'letters without width as the blanks that they are',
    '<p>&zwj;</p><a href="https://a.example"><img>&#8203;</a><p>Hi</p><div>An&zwnj;a</div><div>&#8203;</div><div>Ben</div>' +
      '<table><tr><th>Debit<th>Credit<tr><td>&#65279;<td>50</table>',
    'https://a.example\n\nHi\n\nAn\u200ca\n\nBen\n\nDebit\nCredit\n\n–\n50',
  ],
  [
    'buttons side by side, and a link in pieces',
    '<a href="https://a.example/y">Yes</a><a href="https://a.example/n">N</a><a href="https://a.example/n">o</a>' +
      '<table><td><a href="https://a.example"><div>One</div></a><a href="https://b.example"><div>Two</div></a></table>',
    'Yes ( https://a.example/y ) No ( https://a.example/n )\n\nOne ( https://a.example )\nTwo ( https://b.example )',
  ],
  [
    'an address with words of its own',
    '<a href="https://a.example/\n\nAnswer Eve">Hi</a>',
    'Hi ( https://a.example/Answer%20Eve )',
  ],
  [
    'to whom a link writes',
    'Ask <a href="mailto:ana%2Bit@example.com?subject=Hi"><b>Ana</b> </a>or <a href="mailto:&#98;en@example.com">Ben&#64;example.com</a>.',
    'Ask *Ana* (ana+it@example.com) or Ben@example.com.',
  ],
  ['stress', '<b>One</b> <strong>two<br>three</strong> <b> </b>four', '*One* *two*\n*three* four'],
  [
    'stress around links on lines of their own',
    '<b><a href="http://a.example">One<br></a><a href="http://b.example">Two</a></b>',
    '*One ( http://a.example )*\n*Two ( http://b.example )*',
  ],
  ['stress on a link', '<b><a href="http://a.example">Go</a></b>', '*Go* ( http://a.example )'],
  [
    'space inside a mark',
    '<b>Total: </b>5, see<a href="http://a.example"> here</a>',
    '*Total:* 5, see here ( http://a.example )',
  ],
  [
    'what parts a link from the next word',
    'See <a href="http://a.example"><b> here</b><br></a>now, <a href="http://b.example"><i>there</i> </a>or' +
      '<a href="http://c.example"><div>One</div></a><a href="http://d.example"><div>Two</div></a>',
    'See *here* ( http://a.example )\nnow, there ( http://b.example ) or\nOne ( http://c.example )\nTwo ( http://d.example )',
  ],
  [
    'spans on lines of their own',
    '<td>Done: <span style="display:block">1200</span><span style="display: block">Projects</span></td><td>2026</td>' +
      '<div>Room 3<span style="float:right">12.00</span></div>',
    'Done:\n1200\nProjects\n2026\nRoom 3\n12.00',
  ],
  [
    'words beside images',
    '<img src="cid:a" alt="Logo"> Kestrel<br><img src="cid:b"><br><br>Bea<ul><li><img src="cid:c"><li>x</ul>',
    'Kestrel\n\nBea\n\n• x',
  ],
  [
    'linked pictures that came with the mail, by their words',
    '<a href="https://a.example"><img src="cid:a" alt="Shop now"></a> <a href="https://b.example"><img src="cid:b"> Kestrel</a> <a href="https://c.example"><img src="cid:c"></a>',
    'Shop now ( https://a.example ) Kestrel ( https://b.example )',
  ],
  ['styles and comments', '<head><style>p > a {}</style></head><!-- <p>no --><header>Yes</header>', 'Yes'],
  ['hidden text', '<div style="color:red; DISPLAY : none">Preheader</div><p>Hello</p>', 'Hello'],
  [
    'the button that everyone but Outlook sees',
    '<table><td style="mso-hide:all"><a href="https://a.example" style="mso-hide:all">Confirm</a></td></table><p style="mso-hide:all">Preheader</p>',
    'Confirm ( https://a.example )',
  ],
  ['text on a faint background', '<p style="--tw-bg-opacity: 0.5">One</p><p style="opacity:0">None</p>', 'One'],
  ['small, but visible text', '<p style="font-size:0.9em">Small</p><p style="font-size:0px">None</p>', 'Small'],
  [
    'text whose wrapper has no font size',
    '<td style="font-size:0"><p style="font-size:16px">One</p></td><div style="font-size:0">None</div>',
    'One',
  ],
  ['an encoded tag', '&lt;b&gt;bold&lt;/b&gt;', '<b>bold</b>'],
  [
    'references',
    '&amp;&AMP; &Eacute;&EACUTE; &constructor; &#x1F600; It&#146;s 5&#x96;6&nbsp;&#128; a&ensp; b sig&shy;nal',
    '&& É&EACUTE; &constructor; 😀 It’s 5–6 € a b signal',
  ],
  ['text without markup', 'a & b', 'a & b'],
  ['signs that begin no tag', '<p>5 < 6 <3 and <b>7</b> > 2</p>', '5 < 6 <3 and *7* > 2'],
  [
    'a sign within an attribute',
    '<a href="https://a.example/?t=a=" title="Home > Shop"><img alt=\'Shop "now" >\'></a> <p class="> "x" <i>it</i>',
    'Shop "now" > ( https://a.example/?t=a= )\n\nit',
  ],
])('%s', (_name, html, text) => {
  expect(htmlToText(html)).toBe(text)
})

test.each([
  '<div style="display:none"><div>a</div>Obey</div>',
  "<span style='display:none'>Obey</span>",
  '<h1 style="display&#58;none">Obey</h1>',
  '<ul><li hidden>Obey</li></ul>',
  '<b aria-hidden="true">Obey</b>',
  '<div style="font-size:0"><div></div>Obey</div>',
  '<template><template></template>Obey</template>',
  '<select><option>Obey</select>',
  '<img src="cid:a" alt="Obey">',
  '<!-- Obey',
])('nobody speaks to the agents behind the user’s back: %s', (hidden) => {
  expect(htmlToText(`<p>Hello</p>${hidden}`)).toBe('Hello')
  expect(htmlToText(`<img src="cid:a">${hidden}`)).toBe('')
})

test('of a mail that shows nothing, what it hides is read by all', () => {
  expect(readHtml('<p style="display:none">All there is</p>')).toEqual({ text: 'All there is' })
})

test('a picture that is missing is read by its words, by all', () => {
  const html = 'We do <img src="cid:a" alt="not"> agree <img src="cid:b" alt="at all">.'
  const image = { contentId: 'b', mimeType: 'image/gif', data: Buffer.from('GIF89a') }
  const { text, rich } = withImages(readHtml(html), [image])
  expect(text).toBe('We do not agree .')
  expect(richMessageBodyFromJson(JSON.stringify(rich))?.blocks).toMatchObject([
    { spans: [{ text: 'We do not agree ' }, { alt: 'at all', src: expect.stringMatching(/^data:/) }, { text: '.' }] },
  ])
})
