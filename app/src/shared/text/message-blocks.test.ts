import { expect, test } from 'vitest'
import type { MessageBlock } from './message-block-types.ts'
import { messageBlocks } from './message-blocks.ts'

const text = (...lines: string[]): MessageBlock => ({ kind: 'text', text: lines.join('\n') })
const heading = (text: string): MessageBlock => ({ kind: 'heading', text })
const list = (...items: string[]): MessageBlock => ({ kind: 'list', items })
const action = (text: string): MessageBlock => ({ kind: 'action', text, href: 'https://a.example/1' })
const fields = (fields: Record<string, string>): MessageBlock => ({
  kind: 'fields',
  fields: Object.entries(fields).map(([label, value]) => ({ label, value })),
})
const rule: MessageBlock = { kind: 'rule' }

const LONG = 'This paragraph is long enough to stand under a heading: more than sixty characters.'
const LINK = '( https://a.example/1 )'

test.each<[string, string, MessageBlock[]]>([
  [
    'paragraphs keep their lines',
    'one.example\ntwo.example\n\n  \nEnd.',
    [text('one.example', 'two.example'), text('End.')],
  ],
  ['a row of marks is a rule', `One.\n${'*'.repeat(20)}\nTwo.`, [text('One.'), rule, text('Two.')]],
  ['rules at the ends part nothing', '=====\nOne --- two\n=====', [text('One --- two')]],
  ['nothing but decoration', '*******\n\n=======\n \n|', []],
  ['strokes between links', 'RESTAURANTS\n\n|\n\nGROCERY', [text('RESTAURANTS', 'GROCERY')]],
  ['a label over its value', 'Renew by:\nAugust 15, 2026', [fields({ 'Renew by': 'August 15, 2026' })]],
  [
    'labels and values in turn',
    'Price:\n53.19\nDomain expires on:\nAugust 15',
    [fields({ Price: '53.19', 'Domain expires on': 'August 15' })],
  ],
  [
    'a caption over a table',
    '*Registrant:*\nName: Ana\nCity: Porto',
    [heading('Registrant'), fields({ Name: 'Ana', City: 'Porto' })],
  ],
  [
    'a caption over lines',
    'Nameservers:\nns1.example\nns2.example',
    [heading('Nameservers'), text('ns1.example', 'ns2.example')],
  ],
  [
    'a sentence that ends with a colon',
    'Please have the following ready before you call our service centre:\nThe number',
    [text('Please have the following ready before you call our service centre:', 'The number')],
  ],
  [
    'the end of a sentence that ends with a colon',
    'On Tue, Feb 24, 2026 at 1:05 PM Ana Lindqvist <ana@example.com>\nwrote:\n\n> Hi',
    [text('On Tue, Feb 24, 2026 at 1:05 PM Ana Lindqvist <ana@example.com>', 'wrote:'), { kind: 'quote', text: 'Hi' }],
  ],
  ['fields in paragraphs of their own', 'A: 1\n\n*B: 2*\n\nC: 3', [fields({ A: '1', B: '2', C: '3' })]],
  ['a label among sentences', 'One thing.\nNote: mind it.\nBye.', [text('One thing.', 'Note: mind it.', 'Bye.')]],
  [
    'colons in prose',
    'Standup is at 10:35 tomorrow.\n\n*Amount:* 1.5.\n\nSo, Ana: come.',
    [text('Standup is at 10:35 tomorrow.'), text('*Amount:* 1.5.'), text('So, Ana: come.')],
  ],
  ['quotes', '> One\n>  two\n>> three', [{ kind: 'quote', text: 'One\n two\n> three' }]],
  [
    'a quote right under the line that introduces it',
    'Yes.\n\nOn 2 March 2026 at 9:41, Ana Lindqvist\n<ana@example.com> wrote:\n> Friday?\n>\n> > Jonas wrote:\n> > When?',
    [
      text('Yes.'),
      text('On 2 March 2026 at 9:41, Ana Lindqvist', '<ana@example.com> wrote:'),
      { kind: 'quote', text: 'Friday?\n\n> Jonas wrote:\n> When?' },
    ],
  ],
  ['a comparison is no quote', 'We had\n> costs.', [text('We had', '> costs.')]],
  ['bullets of any kind', '* One\n- Two\n • Three', [list('One', 'Two', 'Three')]],
  ...['30. Juni ist Schluss\n1) Wasser', '+ 150 EUR\n- 200 EUR\n-  5 %'].map(
    (lines): [string, string, MessageBlock[]] => ['numbers that begin a line', lines, [text(...lines.split('\n'))]],
  ),
  ['what only looks like a bullet', '--Ana\n*.example', [text('--Ana', '*.example')]],
  ['a button', `*Shop the sale*\n${LINK}`, [action('Shop the sale')]],
  ['an address cut off its label', 'Shop the sale (\nhttps://a.example/1 )', [action('Shop the sale')]],
  [
    'a sentence with an address',
    `You can read all about it in the report ${LINK}`,
    [text(`You can read all about it in the report ${LINK}`)],
  ],
  ['a button said twice', `Shop ${LINK}\n\nSHOP\n\nSoon`, [action('Shop'), text('Soon')]],
  ['two buttons', `A ${LINK}\n\nB ${LINK}`, [action('A'), action('B')]],
  [
    'a row of links',
    `A ${LINK}\n\nB ${LINK}\n\nC ${LINK}`,
    [{ kind: 'links', links: ['A', 'B', 'C'].map((text) => ({ text, href: 'https://a.example/1' })) }],
  ],
  ['a title over a paragraph', `What we did this week\n\n${LONG}`, [heading('What we did this week'), text(LONG)]],
  ['a shouted title', `MORE VALUE, RIGHT NOW.\n\n${LONG}`, [heading('MORE VALUE, RIGHT NOW.'), text(LONG)]],
  [
    'no title over a short line',
    'It is time to renew\n\nBefore August',
    [text('It is time to renew', 'Before August')],
  ],
  ['a sign-off', `Best regards from Porto\n\n${LONG}`, [text('Best regards from Porto'), text(LONG)]],
  ['a request', `Can you look at it\n\n${LONG}`, [text('Can you look at it'), text(LONG)]],
  [
    'short facts',
    'Sushi Bar\n\n4.8 stars\n\nFree delivery\n\nOpen now.',
    [text('Sushi Bar', '4.8 stars', 'Free delivery'), text('Open now.')],
  ],
  ['short facts on both sides of a rule', 'One\n\n____\n\nTwo', [text('One'), rule, text('Two')]],
])('%s', (_name, body, blocks) => {
  expect(messageBlocks(body)).toEqual(blocks)
})

test('the small print begins in the second half', () => {
  const footers = (...paragraphs: string[]) => messageBlocks(paragraphs.join('\n\n')).map((block) => block.footer)
  const small = 'You have received this mail as a customer.'
  expect(footers('A.', 'B.', 'C.', small, 'D.', 'E.')).toEqual([undefined, undefined, undefined, true, true, true])
  expect(footers('The terms of service.', 'A.', 'B.', 'C.')).toEqual(Array(4).fill(undefined))
  expect(footers('A.', 'B.', small)).toEqual(Array(3).fill(undefined))
})
