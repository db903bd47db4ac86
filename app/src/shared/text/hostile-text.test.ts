import { threadMs } from '@tolvane/testkit/thread-time.ts'
import { expect, test } from 'vitest'
import { messageBlocks } from './message-blocks.ts'
import { messageBody } from './message-body.ts'
import { messageSpans } from './message-spans.ts'
import { cleanSnippet } from './snippets.ts'

const many = (piece: string) => piece.repeat(400_000 / piece.length)

test.each([
  ['spaces', `x${many(' ')}x`],
  ['lines', many('x\n')],
  ['paragraphs', many('x\n\n')],
  ['lines cut off', many('x (\n')],
  ['labels', many('a:\n')],
  ['tags never ended', many('<a x="')],
  ['attributes never ended', `<a${many(' x="1"')}`],
  ['placeholders never ended', many('[cid:')],
  ['asterisks', many('*')],
  ['asterisks without a partner', many('* x')],
  ['addresses', many('(https://a ')],
  ['one long address', `x (https://x${many('.')}x )`],
  ['parentheses', `${many('(')})`],
  ['"&"', many('&')],
])('no text holds the window up: %s', (_name, text) => {
  const passes = () => {
    const body = messageBody({ bodyText: text, preview: null }).text
    messageBlocks(body)
    messageSpans(body)
    cleanSnippet(text)
  }
  expect(threadMs(passes)).toBeLessThan(5000)
})

test.each([
  ['facts', 'a: b\n'],
  ['stressed words', '*b* '],
  ['addresses', 'http://a '],
])('a text with hundreds of thousands of %s is drawn as it was written', (_name, piece) => {
  const text = piece.repeat(100_001)
  expect(messageBlocks(text)).toEqual([{ kind: 'text', text }])
  expect(messageSpans(text)).toEqual([{ text }])
})
