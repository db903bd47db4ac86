/*
 * Pins down how answers are split into blocks, with each block shortened to one string so that a
 * case reads as input and expected list. The start of a numbered list is part of that string, but
 * a bullet list shows its items only.
 */
import { expect, test } from 'vitest'
import { type ChatBlock, chatBlocks } from './chat-blocks.ts'

/** In short: `ol 3: a | b` for a list from 3 on, else the kind and the text. */
const inShort = (block: ChatBlock) =>
  block.kind === 'list'
    ? `${block.ordered ? `ol ${block.start}` : 'ul'}: ${block.items.join(' | ')}`
    : `${block.kind}: ${block.text}`

// Several cases guard an edge: a blank line doesn't end a list, a change of marker does, an
// indented item joins the flat list, seven hashes are no heading, and a fence left open still
// gives its code.
test.each([
  [
    'short lines',
    'Short.\n\nA second.\r\n\r\nShort.',
    ['paragraph: Short.', 'paragraph: A second.', 'paragraph: Short.'],
  ],
  ['a line break', 'One\ntwo', ['paragraph: One\ntwo']],
  ['a list from 3 on', '3. Review\n\n4) Approve', ['ol 3: Review | Approve']],
  ['two kinds of lists', '1. a\n- b\n  * c', ['ol 1: a', 'ul: b | c']],
  ['a line between items', '- a\nplain\n- b', ['ul: a', 'paragraph: plain', 'ul: b']],
  ['quoted lines', '> one\n>two', ['quote: one', 'quote: two']],
  ['headings', '### Next\n####### no\n#no', ['heading: Next', 'paragraph: ####### no\n#no']],
  ['code', 'So:\n```ts\n# a\n\n- b\n```\ndone', ['paragraph: So:', 'code: # a\n\n- b', 'paragraph: done']],
  ['code without an end', '```\n- a\n', ['code: - a\n']],
  ['code without a line', '```\n```', ['code: ']],
  ['nothing', ' \n\n', []],
])('an answer with %s', (_, answer, blocks) => {
  expect(chatBlocks(answer).map(inShort)).toEqual(blocks)
})
