import { expect, test } from 'vitest'
import { buildOutgoingBody } from './outgoing-html.ts'
import { forwardHeaderLines, type QuotedMessage, quoteHeader } from './quoted-message.ts'
import { richBodyToHtml, withNamedImages } from './rich-body-html.ts'
import type { RichMessageBody } from './rich-message-types.ts'
import { textToHtml } from './text-to-html.ts'

const FONT = '<div style="font-family:Arial,Helvetica,sans-serif;font-size:14px">'
const QUOTE = '<blockquote style="margin:0 0 0 .8ex;border-left:1px solid #ccc;padding-left:1ex">'

const quote: QuotedMessage = {
  fromName: 'Ana Lima',
  fromAddress: 'ana@example.com',
  sentAt: '2026-08-19T09:41:00Z',
  subject: 'Lunch',
  to: [{ name: 'Jo', address: 'jo@example.com' }, {}, { address: 'kim@example.com' }],
  rich: { version: 1, blocks: [{ kind: 'paragraph', spans: [{ kind: 'text', text: 'Rich <text>' }] }] },
  text: '\n  Plain\u2028text\n\nend \n',
}
const written = { bodyText: '\nYes.\n\nAt one?\n', signature: 'Jo\n', timeZone: 'UTC' }
const ownHtml = `${FONT}<p>Yes.</p><p>At one?</p><p><br></p><p>Jo</p></div>`

test('a new message is the user’s words and signature', () => {
  const text = 'Yes.\n\nAt one?\n\nJo'
  expect(buildOutgoingBody({ ...written, mode: 'new', quote })).toEqual({ ownHtml, html: ownHtml, text })
  const empty = { ownHtml: `${FONT}</div>`, html: `${FONT}</div>`, text: '' }
  expect(buildOutgoingBody({ bodyText: ' ', signature: '', mode: 'new' })).toEqual(empty)
})

test.each(['reply', 'reply_all', 'nudge'] as const)('a %s quotes the message, each line marked', (mode) => {
  expect(buildOutgoingBody({ ...written, mode, quote })).toEqual({
    ownHtml,
    html: `${ownHtml}${FONT}<p>On Wed, Aug 19, 2026 at 9:41 AM, Ana Lima &lt;ana@example.com&gt; wrote:</p>${QUOTE}<p>Rich &lt;text&gt;</p></blockquote></div>`,
    text: 'Yes.\n\nAt one?\n\nJo\n\nOn Wed, Aug 19, 2026 at 9:41 AM, Ana Lima <ana@example.com> wrote:\n>   Plain\n> text\n>\n> end',
  })
})

test('a forward carries the message under its header lines', () => {
  const body = buildOutgoingBody({ ...written, mode: 'forward', quote: { ...quote, text: ' ' } })
  const lines = [
    '---------- Forwarded message ----------',
    'From: Ana Lima <ana@example.com>',
    'Date: Wed, Aug 19, 2026 at 9:41 AM',
    'Subject: Lunch',
    'To: Jo <jo@example.com>, kim@example.com',
  ]
  expect(body.text).toBe(`Yes.\n\nAt one?\n\nJo\n\n${lines.join('\n')}\n\nRich <text>`)
  const header = lines
    .join('<br>')
    .replaceAll(' <', ' &lt;')
    .replaceAll('>,', '&gt;,')
    .replace('com><br>Date', 'com&gt;<br>Date')
  expect(body.html).toBe(`${ownHtml}${FONT}<p>${header}</p><p>Rich &lt;text&gt;</p></div>`)
})

test('a forward shows the pictures of the message, and a reply names them', () => {
  const picture = {
    kind: 'image',
    alt: 'a "plan"',
    src: 'data:image/png;base64,iVBORw0KGgo=',
    href: 'https://a.example',
  } as const
  const rich: RichMessageBody = { version: 1, blocks: [{ kind: 'paragraph', spans: [picture] }] }
  const html = (mode: 'forward' | 'reply') =>
    buildOutgoingBody({ ...written, mode, quote: { ...quote, rich } }).html.slice(ownHtml.length)
  expect(html('forward')).toContain(
    '<p><a href="https://a.example"><img src="data:image/png;base64,iVBORw0KGgo=" alt="a &quot;plan&quot;" style="max-width:100%"></a></p>',
  )
  expect(html('reply')).toContain(`${QUOTE}<p><a href="https://a.example">a &quot;plan&quot;</a></p>`)
})

test('what is quoted from right to left stays so', () => {
  const spans = [{ kind: 'text', text: 'שלום?' }] as const
  const blocks = [
    { kind: 'paragraph', spans },
    { kind: 'list', ordered: false, items: [spans] },
  ] as const
  expect(richBodyToHtml({ version: 1, blocks })).toBe('<p dir="rtl">שלום?</p><ul dir="rtl"><li>שלום?</li></ul>')
})

test('no header value can start a line of its own', () => {
  const forged = {
    ...quote,
    fromName: 'Ana\r\n\u0085Lima',
    fromAddress: null,
    subject: 'a\u2028b',
    to: [],
    sentAt: 'soon',
  }
  expect(quoteHeader(forged)).toBe('Ana Lima wrote:')
  expect(forwardHeaderLines(forged).slice(1)).toEqual(['From: Ana Lima', 'Subject: a b'])
})

test('the sender is named once, or as unknown', () => {
  expect(quoteHeader({ ...quote, fromName: 'ANA@example.com' }, 'UTC')).toContain(', ana@example.com wrote:')
  expect(quoteHeader({ ...quote, fromName: ' ', fromAddress: null }, 'UTC')).toContain(', Unknown sender wrote:')
})

test.each([
  ['2026-03-01T05:05:00Z', 'America/New_York', 'Sun, Mar 1, 2026 at 12:05 AM'],
  ['2026-12-31T23:30:00Z', 'Asia/Tokyo', 'Fri, Jan 1, 2027 at 8:30 AM'],
])('%s in %s', (sentAt, timeZone, date) => {
  expect(quoteHeader({ ...quote, sentAt }, timeZone)).toContain(`On ${date}, `)
})

test.each([
  ['paragraphs and lines', 'One\r\ntwo\n \t\n\nThree\r', '<p>One<br>two</p><p>Three</p>'],
  ['a blank line too many', 'One\n\n  \n two', '<p>One</p><p><br>&nbsp;two</p>'],
  ['spaces', '    a  b c   d \t\n\te', '<p>&nbsp; &nbsp; a&nbsp; b c&nbsp; &nbsp;d<br>&nbsp;&nbsp;&nbsp;&nbsp;e</p>'],
  ['Hebrew', '1. שלום?\n\nHello שלום?', '<p dir="rtl">1. שלום?</p><p>Hello שלום?</p>'],
  [
    'lines of both directions',
    'דנה לוי\nSales, Acme Inc.\n03-123\n\nAna\nتحياتي.',
    '<p dir="rtl">דנה לוי<br><span dir="ltr">Sales, Acme Inc.</span><br>03-123</p><p>Ana<br><span dir="rtl">تحياتي.</span></p>',
  ],
  ['markup', `<b> & "it's"`, '<p>&lt;b&gt; &amp; &quot;it&#39;s&quot;</p>'],
])('typed text keeps its look: %s', (_name, text, html) => {
  expect(textToHtml(text)).toBe(html)
})

test('every block of a stored body has its HTML', () => {
  const word = { kind: 'text', text: ' a&\n', bold: true, italic: true } as const
  const body: RichMessageBody = {
    version: 1,
    blocks: [
      { kind: 'heading', level: 2, spans: [word] },
      {
        kind: 'list',
        ordered: true,
        items: [[{ kind: 'link', text: 'x', href: 'https://a.example/?a&"b', bold: true }]],
      },
      {
        kind: 'table',
        rows: [
          {
            cells: [
              { header: true, spans: [{ kind: 'link', text: 'x', href: 'ftp://a' }] },
              { header: false, spans: [], columns: 2, rows: 3 },
            ],
          },
        ],
      },
      { kind: 'quote', blocks: [{ kind: 'rule' }] },
      {
        kind: 'signature',
        blocks: [
          {
            kind: 'paragraph',
            spans: [
              { kind: 'image', alt: '', src: 'data:' },
              { kind: 'image', alt: '<A>' },
            ],
          },
        ],
      },
    ],
  }
  expect(richBodyToHtml(withNamedImages(body))).toBe(
    '<h2> <b><i>a&amp;</i></b><br></h2>' +
      '<ol><li><a href="https://a.example/?a&amp;&quot;b"><b>x</b></a></li></ol>' +
      '<table><tr><th>x</th><td colspan="2" rowspan="3"></td></tr></table>' +
      `${QUOTE}<hr></blockquote>` +
      '<div><p>[image]&lt;A&gt;</p></div>',
  )
})
