import { expect, test } from 'vitest'
import { richMessageBody } from './rich-message.ts'
import { resolveRichMessageImages, richMessageContentIds } from './rich-message-images.ts'
import { richMessageBodyFromJson } from './rich-message-stored.ts'
import type { RichMessageBlock, RichMessageCell, RichMessageList, RichMessageSpan } from './rich-message-types.ts'

const text = (text: string): RichMessageSpan => ({ kind: 'text', text })
const paragraph = (...spans: (string | RichMessageSpan)[]): RichMessageBlock => ({
  kind: 'paragraph',
  spans: spans.map((span) => (typeof span === 'string' ? text(span) : span)),
})
const list = (...items: string[]): RichMessageList => ({
  kind: 'list',
  ordered: false,
  items: items.map((item) => [text(item)]),
})
const cell = (words: string, size?: Pick<RichMessageCell, 'columns' | 'rows'>): RichMessageCell => ({
  header: false,
  spans: words === '' ? [] : [text(words)],
  ...size,
})
const table = (...rows: string[][]): RichMessageBlock => ({
  kind: 'table',
  rows: rows.map((cells) => ({ cells: cells.map((words) => cell(words)) })),
})
const heading = (level: 1 | 2 | 3, words: string): RichMessageBlock => ({
  kind: 'heading',
  level,
  spans: [text(words)],
})

test.each<[string, string, RichMessageBlock[]]>([
  [
    'the text between blocks',
    'One <i></i> two<p>Three</p>four',
    [paragraph('One two'), paragraph('Three'), paragraph('four')],
  ],
  ['breaks the sender asked for', '<p>One\ntwo <br> <br><br><br> three</p>', [paragraph('One two\n\nthree')]],
  [
    'one space where a tag parts two',
    '<p><b>Total: </b> 53 <i> </i> EUR</p>',
    [paragraph({ kind: 'text', text: 'Total: ', bold: true }, '53 EUR')],
  ],
  ['preformatted lines', '<pre>  a  b\r\n    c</pre>', [paragraph('a  b\nc')]],
  [
    'lines wherever they are preformatted',
    '<p style="white-space: pre-wrap">a\nb <span style="white-space:normal">c\nd</span></p><table><tr><td><pre>e\nf</pre>g\nh</td></tr></table>' +
      '<pre class="moz-signature">-- \nAna</pre>',
    [paragraph('a\nb c d'), table(['e\nf\ng h']), { kind: 'signature', blocks: [paragraph('--\nAna')] }],
  ],
  [
    'headings and rules',
    '<h1>One</h1><hr><h5>Five</h5>',
    [
      { kind: 'heading', level: 1, spans: [text('One')] },
      { kind: 'rule' },
      { kind: 'heading', level: 3, spans: [text('Five')] },
    ],
  ],
  [
    'stress and links',
    '<b>Bold <a href=" HTTPS://a.example ">link</a></b> <a href="tel:123">call</a>',
    [
      paragraph(
        { kind: 'text', text: 'Bold ', bold: true },
        { kind: 'link', text: 'link', href: 'HTTPS://a.example', bold: true },
        ' call',
      ),
    ],
  ],
  [
    'to whom a link writes',
    '<p>Write to <a href="mailto:claims%2Beu@example.com?subject=Claim&amp;cc=x@example.com">the <b>claims</b> team </a>now, or ' +
      '<a href="mailto:Ana@example.com">ana@example.com</a>, or <a href="MAILTO:?subject=Read this">tell a friend</a>.' +
      '<a href="mailto:none@example.com"> </a></p>',
    [
      paragraph(
        'Write to the ',
        { kind: 'text', text: 'claims', bold: true },
        ' team (claims+eu@example.com) now, or ana@example.com, or tell a friend.',
      ),
    ],
  ],
  [
    'images',
    '<img src="CID:<Logo@A>" alt=" Logo "><img src="https://a.example/pixel" alt="Shop"><img src="data:image/png;base64,AA">',
    [paragraph({ kind: 'image', alt: 'Logo', contentId: 'logo@a' }, 'Shop')],
  ],
  ['lists', '<ul><li><div>a</div><div>b</div></li><li> </li><li hidden>c</li></ul>', [list('a\nb')]],
  [
    'a list inside an item',
    '<ul><li>Fruit<ul><li>Apple</li><li>Pear</li></ul></li></ul>',
    [list('Fruit\n• Apple\n• Pear')],
  ],
  [
    'a list beside the item that it belongs to, which counts on',
    '<ol><li>Offers</li>\n<ol type=a><li>Kestrel</li><li><p>Osprey</p></li><li></li><li>Merlin</li></ol><li>Order</li></ol>',
    [{ ...list('Offers\na. Kestrel\nb. Osprey\nd. Merlin', 'Order'), ordered: true }],
  ],
  [
    'the numbers that the sender sees',
    '<ol start="4"><li>Four</li><li>Five</li><li> </li><li>Seven</li></ol><ol style="list-style-type:upper-roman"><li value="9">Nine</li></ol>',
    [
      { ...list('Four', 'Five'), ordered: true, start: 4 },
      { ...list('Seven'), ordered: true, start: 7 },
      { ...list('Nine'), ordered: true, start: 9, numbering: 'I' },
    ],
  ],
  [
    'what was taken back, and raised figures',
    '<s>900</s> <span style="text-decoration: line-through">800</span> 750<sup>50</sup> EUR for 20 m<sup>2</sup>, the 1<sup>st</sup> time',
    [
      paragraph(
        { kind: 'text', text: '900', struck: true },
        ' ',
        { kind: 'text', text: '800', struck: true },
        ' 750⁵⁰ EUR for 20 m², the 1st time',
      ),
    ],
  ],
  [
    'paragraphs, items and cells that were taken back',
    '<p style="text-decoration:line-through">10:00</p><ul><li style="text-decoration:line-through">Mugs</li><li>Pots</li></ul>' +
      '<del><table><tr><td>Kettle</td></tr></table></del>',
    [
      paragraph({ kind: 'text', text: '10:00', struck: true }),
      { kind: 'list', ordered: false, items: [[{ kind: 'text', text: 'Mugs', struck: true }], [text('Pots')]] },
      {
        kind: 'table',
        rows: [{ cells: [{ header: false, spans: [{ kind: 'text', text: 'Kettle', struck: true }] }] }],
      },
    ],
  ],
  [
    'a list that never ends',
    '<ul><li>One</li> <br> <li>Two</li><p>See you</p><ul><li>Three</li></ul>Ana',
    [list('One', 'Two'), paragraph('See you'), list('Three'), paragraph('Ana')],
  ],
  ['a list without items', '<ul><p>Indented</p></ul>', [paragraph('Indented')]],
  [
    'tables',
    '<table><caption>Without VAT</caption><tr><th>A</th><td></td></tr><tr></tr></table>',
    [paragraph('Without VAT'), { kind: 'table', rows: [{ cells: [{ header: true, spans: [text('A')] }] }] }],
  ],
  ['a table without cells', '<table><caption>Title</caption><tr><td> </td></tr></table>', [paragraph('Title')]],
  [
    'a table inside a cell',
    '<table><tr><td><table><tr><td>a</td><td>b</td></tr><tr><td>c</td></tr></table></td></tr></table>',
    [table(['a', 'b'], ['c'])],
  ],
  [
    'addresses side by side, above a price table',
    '<table><tr><td><h4>Ship to</h4>Ana<br>Porto</td><td> </td><td><h4>Bill to</h4>Kestrel Ltd</td></tr></table>' +
      '<table><tr><td>Order 4711<table><tr><th>Item</th><th>Price</th></tr><tr><td>Kettle</td><td>39</td></tr></table></td></tr></table>',
    [
      heading(3, 'Ship to'),
      paragraph('Ana\nPorto'),
      heading(3, 'Bill to'),
      paragraph('Kestrel Ltd'),
      paragraph('Order 4711'),
      {
        kind: 'table',
        rows: [
          { cells: ['Item', 'Price'].map((name) => ({ header: true, spans: [text(name)] })) },
          { cells: ['Kettle', '39'].map((cell) => ({ header: false, spans: [text(cell)] })) },
        ],
      },
    ],
  ],
  [
    'a statement whose empty cells keep their place',
    '<table><tr><td>Day</td><td>&nbsp;</td><td>Debit</td><td>Credit</td></tr>' +
      '<tr><td>1 May</td><td></td><td>200.00</td><td></td></tr><tr><td>2 May</td><td></td><td></td><td>50.00</td></tr>' +
      '<tr><td></td></tr></table>',
    [table(['Day', 'Debit', 'Credit'], ['1 May', '200.00', ''], ['2 May', '', '50.00'])],
  ],
  [
    'cells that span others, beside empty ones',
    '<table><tr><td>Day</td><td>Text</td><td> </td><td>Debit</td><td>Credit</td></tr>' +
      '<tr><td rowspan=3>1 May</td><td>Rent</td><td></td><td>850</td><td></td></tr><tr height=9><td colspan=9></td></tr>' +
      '<tr><td colspan=3>Card</td><td></td></tr><tr><td colspan=3>Total</td><td>854</td><td></td></tr><tr><td>Fees</td><td colspan=2>none</td></tr></table>',
    [
      {
        kind: 'table',
        rows: [
          { cells: [cell('Day'), cell('Text'), cell('Debit'), cell('Credit')] },
          { cells: [cell('1 May', { rows: 2 }), cell('Rent'), cell('850'), cell('')] },
          { cells: [cell('Card', { columns: 2 }), cell('')] },
          { cells: [cell('Total', { columns: 2 }), cell('854'), cell('')] },
          { cells: [cell('Fees'), cell('none')] },
        ],
      },
    ],
  ],
  [
    'what stands inside elements for a few words',
    '<b style="font-weight:normal"><p>Bring:</p><span><ul><li>Tent</li></ul></span></b><font>And <i>then</i>:<div><h2>Day 2</h2></div></font>' +
      '<span><table><tr><td>a</td><td>b</td></tr></table></span>',
    [
      paragraph('Bring:'),
      list('Tent'),
      paragraph('And ', { kind: 'text', text: 'then', italic: true }, ':'),
      heading(2, 'Day 2'),
      table(['a', 'b']),
    ],
  ],
  [
    'what a sender lays out in tables of one column',
    '<table><tr><td><img src="cid:logo"></td><td>&nbsp;</td></tr><tr><td><table><tr><th><h1>Thanks!</h1>Your order:' +
      '<table><tr><td>Kettle</td><td>39</td></tr></table></th></tr></table></td></tr>' +
      '<tr><td><ul><li>No returns</li></ul></td></tr><tr><td><table><tr><td>Bye</td></tr><tr><td>Ana</td></tr></table></td></tr></table>',
    [
      paragraph({ kind: 'image', alt: '', contentId: 'logo' }),
      { kind: 'heading', level: 1, spans: [text('Thanks!')] },
      paragraph('Your order:'),
      table(['Kettle', '39']),
      list('No returns'),
      table(['Bye'], ['Ana']),
    ],
  ],
  [
    'blocks inside a link, and inside elements that are unknown here',
    '<a href="https://a.example"><h2>News</h2><p>Kettles</p></a><figure><h3>Mugs</h3><p>Blue</p></figure><x-row><p>One</p><p>Two</p></x-row>',
    [
      { kind: 'heading', level: 2, spans: [{ kind: 'link', text: 'News', href: 'https://a.example' }] },
      paragraph({ kind: 'link', text: 'Kettles', href: 'https://a.example' }),
      heading(3, 'Mugs'),
      ...['Blue', 'One', 'Two'].map((words) => paragraph(words)),
    ],
  ],
  [
    'a list beside its title',
    '<table><tr><td>Bring</td><td><ul><li>Tent</li><li>Stove</li></ul></td></tr></table>',
    [paragraph('Bring'), list('Tent', 'Stove')],
  ],
  [
    'what a style puts on lines of its own',
    '<p><span style="display:block">1200</span><span style="display: block">Projects</span>done</p>' +
      '<a href="https://a.example"><img src="cid:a" style="display:block"></a>Logo',
    [
      paragraph('1200\nProjects\ndone'),
      paragraph({ kind: 'image', alt: '', contentId: 'a', href: 'https://a.example' }, '\nLogo'),
    ],
  ],
  [
    'quotes and signatures',
    '<blockquote>Hi<div class="gmail_signature"><table><tr><td>Ana</td></tr></table></div></blockquote><p id=signatures>x</p>',
    [{ kind: 'quote', blocks: [paragraph('Hi'), { kind: 'signature', blocks: [table(['Ana'])] }] }, paragraph('x')],
  ],
  [
    'nothing hidden',
    '<div style="display : NONE">a</div><p aria-hidden=TRUE>b</p><p style="opacity:0.5">c</p><p style="font-size:10px">d</p>' +
      '<p style="font-size:0.9em">e</p><style>g</style><select><option>h</select>',
    [paragraph('d'), paragraph('e')],
  ],
  [
    'what stands in a form, and on the buttons of links',
    '<form><table><tr><td>Due</td><td>500</td></tr></table><a href="https://a.example"><span><button>Pay</button></span></a> <button>Send</button><br><button><a href="https://b.example">Ask</a></button></form>',
    [
      table(['Due', '500']),
      paragraph({ kind: 'link', text: 'Pay', href: 'https://a.example' }, '\n', {
        kind: 'link',
        text: 'Ask',
        href: 'https://b.example',
      }),
    ],
  ],
  [
    'the button that everyone but Outlook sees',
    '<center><a href="https://a.example" style="mso-hide:all">Confirm</a></center><p style="mso-hide:all">Preheader</p>' +
      '<table><tr><td style="mso-hide:all">Cancel</td></tr></table>',
    [paragraph({ kind: 'link', text: 'Confirm', href: 'https://a.example' }), table(['Cancel'])],
  ],
  [
    'text whose wrapper has no font size',
    '<div style="font-size:0px"><div style="font-size:16px">One</div> <img src="cid:a">gone' +
      '<table><tr style="font-size:0"><td>gone</td><td style="font:14px Arial">Two</td></tr></table></div>',
    [paragraph('One\n', { kind: 'image', alt: '', contentId: 'a' }), table(['Two'])],
  ],
])('reads %s', (_name, html, blocks) => {
  expect(richMessageBody(html)).toEqual({ version: 1, blocks })
})

test.each(['', ' \n ', '<div hidden>a</div><script>b</script><p> </p><table><tr><td></td></tr></table>'])(
  'there is no body in "%s"',
  (html) => {
    expect(richMessageBody(html)).toBeUndefined()
  },
)

test('text far inside other elements stays, in its place', () => {
  const html = `a${'<blockquote>'.repeat(20_000)}b<br>c<script>no</script>${'</blockquote>'.repeat(20_000)}d`
  const stored = JSON.stringify(richMessageBody(html))
  expect(stored.match(/"text":"[^"]*"/g)).toEqual(['"text":"a"', '"text":"b\\nc"', '"text":"d"'])
  expect(stored.split('"kind":"quote"')).toHaveLength(101)
})

const PNG = [137, 80, 78, 71, 13, 10, 26, 10]
const png = (contentId: string, length = PNG.length, mimeType = 'image/png') => {
  const data = new Uint8Array(length)
  data.set(PNG)
  return { contentId, mimeType, data }
}
const MEGABYTE = 1024 * 1024

function pngOf(contentId: string, width: number, height: number) {
  const image = png(contentId, 33)
  const header = Buffer.from(image.data.buffer)
  header.writeUInt32BE(13, 8)
  header.write('IHDR', 12)
  header.writeUInt32BE(width, 16)
  header.writeUInt32BE(height, 20)
  return image
}

/** It says that it is tiny. Browsers draw all of its first picture. */
function gifOf(contentId: string, width: number, height: number) {
  const data = Buffer.from('GIF89a\x01\0\x01\0\0\0\0!\xfe\x02Hi\0,\0\0\0\0wwhh\0', 'latin1')
  data.writeUInt16LE(width, data.indexOf('ww'))
  data.writeUInt16LE(height, data.indexOf('hh'))
  return { contentId, mimeType: 'image/gif', data }
}

/** Filling bytes stand before its size. */
function jpegOf(contentId: string, width: number, height: number) {
  const data = Buffer.from('\xff\xd8\xff\xff\xff\xff\xc0\0\x11\x08hhww\x03', 'latin1')
  data.writeUInt16BE(height, data.indexOf('hh'))
  data.writeUInt16BE(width, data.indexOf('ww'))
  return { contentId, mimeType: 'image/jpeg', data }
}

function webpOf(contentId: string, width: number, height: number) {
  const data = Buffer.from('RIFF....WEBPVP8X\x0a\0\0\0\0\0\0\0wwwhhh', 'latin1')
  data.writeUIntLE(width - 1, data.indexOf('www'), 3)
  data.writeUIntLE(height - 1, data.indexOf('hhh'), 3)
  return { contentId, mimeType: 'image/webp', data }
}

test('puts the images that came with the mail into the body', () => {
  const body = richMessageBody(
    '<p><img src="cid:a" alt="A"><img src="cid:b" alt="B"></p><ul><li><img src="cid:c"></li></ul><blockquote><img src="cid:A"></blockquote>',
  )
  expect(richMessageContentIds(body)).toEqual(['a', 'b', 'c'])
  const src = `data:image/png;base64,${Buffer.from(PNG).toString('base64')}`
  expect(resolveRichMessageImages(body, [png('<A>', 8, 'image/PNG; name=a.png'), png('a', 9)])).toEqual({
    version: 1,
    blocks: [
      paragraph({ kind: 'image', alt: 'A', src }, 'B'),
      { kind: 'quote', blocks: [paragraph({ kind: 'image', alt: '', src })] },
    ],
  })
  expect(resolveRichMessageImages(undefined, [])).toBeUndefined()
})

test('a linked image stays a link, there or not', () => {
  const link = (contentId: string) =>
    `<a href="https://${contentId}.example"><img src="cid:${contentId}" alt=" Shop "></a>`
  const body = resolveRichMessageImages(richMessageBody(`${link('a')}${link('b')}`), [png('a')])
  expect(body?.blocks).toEqual([
    paragraph(
      { kind: 'image', alt: 'Shop', src: expect.any(String), href: 'https://a.example' },
      { kind: 'link', text: 'Shop', href: 'https://b.example' },
    ),
  ])
  expect(richMessageBodyFromJson(JSON.stringify(body))).toEqual(body)
})

test.each([
  ['a type that is not safe', [png('a', 8, 'image/svg+xml')], []],
  ['bytes of another type', [png('a', 8, 'image/jpeg')], []],
  ['no bytes', [{ contentId: 'a', mimeType: 'image/png', data: new Uint8Array() }], []],
  ['one byte too many', [png('a', 2 * MEGABYTE + 1), png('b', 2 * MEGABYTE)], ['b']],
  [
    'small files with more pixels than the window has memory for',
    [
      pngOf('a', 8000, 8000),
      gifOf('b', 16_000, 16_000),
      jpegOf('c', 8000, 8000),
      jpegOf('d', 5000, 5000),
      webpOf('e', 16_000, 16_000),
      gifOf('f', 9, 9),
      webpOf('g', 9, 9),
    ],
    ['a', 'd', 'f', 'g'],
  ],
  ['more than fits into one mail', ['a', 'b', 'c', 'd'].map((id) => png(id, 2 * MEGABYTE)), ['a', 'b', 'c']],
  [
    'a large one, but not the small one after it',
    [png('a', 2 * MEGABYTE), png('b', 2 * MEGABYTE), png('c', MEGABYTE), png('d', 2 * MEGABYTE), png('e', MEGABYTE)],
    ['a', 'b', 'c', 'e'],
  ],
])('refuses %s', (_name, images, accepted) => {
  const body = richMessageBody(
    ['a', 'b', 'c', 'd', 'e', 'f', 'g'].map((id) => `<img src="cid:${id}" alt="${id}">`).join('<br>'),
  )
  const [block] = resolveRichMessageImages(body, images)?.blocks ?? []
  const spans = block.kind === 'paragraph' ? block.spans : []
  expect(spans.flatMap((span) => (span.kind === 'image' ? span.alt : []))).toEqual(accepted)
})

test.each([
  ['large', 2 ** 21, 4],
  ['tiny', 8, 12_582],
])('a %s image is shown so often at most', (_name, bytes, most) => {
  const body = resolveRichMessageImages(richMessageBody('<p><img src="cid:a" alt="A">'.repeat(20_000)), [
    png('a', bytes),
  ])
  expect(body?.blocks).toHaveLength(20_000)
  expect(JSON.stringify(body).match(/data:/g)).toHaveLength(most)
})

const stored = (...blocks: unknown[]) => JSON.stringify({ version: 1, blocks })
const quoted = (depth: number): unknown =>
  depth === 0 ? paragraph('x') : { kind: 'quote', blocks: [quoted(depth - 1)] }

test('a stored body is tidied when it is read', () => {
  const blocks = [paragraph('One  \r\n two'), paragraph(' '), { kind: 'quote', blocks: [paragraph(' ')] }]
  expect(richMessageBodyFromJson(stored(...blocks))?.blocks).toEqual([paragraph('One\ntwo')])
  expect(richMessageBodyFromJson(stored(quoted(100)))?.blocks).toEqual([quoted(100)])
})

test.each([
  ['nothing', null],
  ['no JSON', '{"version":1,'],
  ['another version', '{"version":2,"blocks":[]}'],
  ['a heading of level 4', stored({ kind: 'heading', level: 4, spans: [] })],
  ['an unknown block', stored(paragraph('x'), { kind: 'script' })],
  [
    'an address that is no web address',
    stored({ kind: 'quote', blocks: [paragraph({ kind: 'link', text: 'x', href: 'ftp://a' })] }),
  ],
  ['an image from outside', stored(paragraph({ kind: 'image', alt: '', src: 'https://a.example/pixel' }))],
  ['an image that leads to a script', stored(paragraph({ kind: 'image', alt: '', href: 'javascript:alert()' }))],
  [
    'an image without a source of its own',
    stored({ kind: 'paragraph', spans: [{ kind: 'image', alt: '', src: null }] }),
  ],
  ['cells without spans', stored({ kind: 'table', rows: [{ cells: [{ header: true }] }] })],
  ['quotes without end', stored(quoted(101))],
])('a stored body is refused as a whole: %s', (_name, json) => {
  expect(richMessageBodyFromJson(json)).toBeNull()
})
