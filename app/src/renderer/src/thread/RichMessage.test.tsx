import { render } from '@testing-library/react'
import { expect, test } from 'vitest'
import type { RichMessageBlockView } from '#shared/views/rich-message.ts'
import { RichMessage } from './RichMessage.tsx'

const text = (text: string) => ({ kind: 'text', text }) as const
const cell = (words: string, header = false) => ({ header, spans: [text(words)] })
const src = 'data:image/png;base64,iVBORw0KGgo='

test.each<[string, RichMessageBlockView, string]>([
  [
    'stress around links',
    {
      kind: 'paragraph',
      spans: [text('See '), { kind: 'link', text: 'this', href: 'https://a.example', bold: true, italic: true }],
    },
    '<p>See <strong><em><a href="https://a.example">this</a></em></strong></p>',
  ],
  [
    'an image, the words for one, and no trace of one without words',
    {
      kind: 'paragraph',
      spans: [
        { kind: 'image', alt: 'Logo', src },
        { kind: 'image', alt: 'Company logo', contentId: 'logo@a' },
        { kind: 'image', alt: '', contentId: 'pixel@a' },
      ],
    },
    `<p><img alt="Logo" loading="lazy" decoding="async" src="${src}"><em>Company logo</em></p>`,
  ],
  [
    'an image that is a link, with the words that the agents read of it',
    {
      kind: 'paragraph',
      spans: [
        { kind: 'image', alt: 'Shop', src, href: 'https://a.example' },
        { kind: 'image', alt: '', src, href: 'https://b.example' },
      ],
    },
    `<p><a href="https://a.example"><img alt="" loading="lazy" decoding="async" src="${src}"><em>Shop</em></a>` +
      `<a href="https://b.example"><img alt="https://b.example" loading="lazy" decoding="async" src="${src}"></a></p>`,
  ],
  ['a title', { kind: 'heading', level: 1, spans: [text('A')] }, '<h3 data-level="1">A</h3>'],
  ['a lower title', { kind: 'heading', level: 3, spans: [text('A')] }, '<h4 data-level="3">A</h4>'],
  [
    'a numbered list',
    { kind: 'list', ordered: true, items: [[text('a')], [text('b')]] },
    '<ol><li>a</li><li>b</li></ol>',
  ],
  [
    'a list that goes on with letters',
    { kind: 'list', ordered: true, start: 3, numbering: 'a', items: [[text('c')]] },
    '<ol start="3" style="list-style-type: lower-alpha;"><li>c</li></ol>',
  ],
  [
    'what was taken back',
    { kind: 'paragraph', spans: [{ ...text('900'), struck: true }, text(' 750')] },
    '<p><s>900</s> 750</p>',
  ],
  [
    'a table whose last row lacks cells',
    {
      kind: 'table',
      rows: [
        { cells: [cell('Item', true), cell('Size', true), cell('Price', true)] },
        { cells: [cell('Total'), cell('9')] },
      ],
    },
    '<div data-single="false"><table><tbody><tr><th scope="col" colspan="1">Item</th><th scope="col" colspan="1">Size</th>' +
      '<th scope="col" colspan="1">Price</th></tr><tr><td colspan="2">Total</td><td colspan="1">9</td></tr></tbody></table></div>',
  ],
  [
    'cells that span others, and empty ones in their places',
    {
      kind: 'table',
      rows: [
        { cells: [{ ...cell('Mon'), rows: 2 }, cell('9:00'), cell('Ana')] },
        { cells: [{ header: false, spans: [] }, cell('Ben')] },
        { cells: [{ ...cell('Closed'), columns: 2 }] },
      ],
    },
    '<div data-single="false"><table><tbody><tr><td colspan="1" rowspan="2">Mon</td><td colspan="1">9:00</td><td colspan="1">Ana</td></tr>' +
      '<tr><td colspan="1"></td><td colspan="1">Ben</td></tr><tr><td colspan="2">Closed</td></tr></tbody></table></div>',
  ],
  [
    'quotes and signatures inside one another',
    { kind: 'quote', blocks: [{ kind: 'quote', blocks: [{ kind: 'signature', blocks: [{ kind: 'rule' }] }] }] },
    '<blockquote><blockquote><footer><hr aria-hidden="true"></footer></blockquote></blockquote>',
  ],
])('draws %s', (_name, block, html) => {
  const { container } = render(<RichMessage body={{ version: 1, blocks: [block] }} />)
  const shown = container.firstElementChild?.innerHTML.replace(/ (?:class|data-kind|target|rel|dir)="[^"]*"/g, '')
  expect(shown).toBe(html)
})

test('a long list goes on with its numbers, and a long row in the next ones', () => {
  const items = Array.from({ length: 1000 }, () => [text('x')])
  const blocks: RichMessageBlockView[] = [
    { kind: 'list', ordered: true, start: 3, items },
    { kind: 'table', rows: [{ cells: items.map((spans) => ({ header: false, spans })) }] },
  ]
  const { container } = render(<RichMessage body={{ version: 1, blocks }} />)
  const lists = [...container.querySelectorAll('ol')]
  expect(lists.length).toBeGreaterThan(1)
  let number = 3
  for (const { start, children } of lists) {
    expect(start).toBe(number)
    number += children.length
  }
  expect(number).toBe(1003)
  const rows = [...container.querySelectorAll('tr:not(.rich-table__widths)')]
  expect(rows.map(({ children }) => children.length)).toEqual(Array(10).fill(100))
})
