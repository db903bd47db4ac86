import { expect, test } from 'vitest'
import { clearMention, mentionAt, mentionable, worthSearching } from './mentions.ts'

test.each([
  ['compare @rack', 13, { query: 'rack', from: 8 }],
  ['compare @', 9, { query: '', from: 8 }],
  ['@', 1, { query: '', from: 0 }],
  ['compare @rack', 11, { query: 'ra', from: 8 }],
  ['@one and @two', 4, { query: 'one', from: 0 }],
  ['@one and @two', 13, { query: 'two', from: 9 }],
  ['@one', 99, { query: 'one', from: 0 }],
  ['@one', -1, null],
  ['write to ana@kestrel.example', 28, null],
  ['@rack now', 9, null],
  ['no sign', 7, null],
  [`@${'x'.repeat(40)}`, 41, { query: 'x'.repeat(40), from: 0 }],
  [`@${'x'.repeat(80)}`, 81, null],
])('in “%s” the caret at %i is in %o', (text, caret, mention) => {
  expect(mentionAt(text, caret)).toEqual(mention)
})

test.each([
  ['compare @rack', 13, { text: 'compare ', caret: 8 }],
  ['is @rack urgent', 8, { text: 'is urgent', caret: 3 }],
  ['@', 1, { text: '', caret: 0 }],
])('a chosen thread takes its mention out of “%s”', (text, caret, left) => {
  const mention = mentionAt(text, caret)
  expect(mention && clearMention(text, mention)).toEqual(left)
})

test('each thread is offered once, without those that are there already', () => {
  const hits = ['a', 'b', 'a', 'c'].map((threadId) => ({ threadId, subject: threadId === 'c' ? null : threadId }))
  expect(mentionable(hits, ['b'])).toEqual([
    { threadId: 'a', subject: 'a' },
    { threadId: 'c', subject: '(no subject)' },
  ])
  const many = Array.from({ length: 20 }, (_, index) => ({ threadId: `${index}`, subject: 'x' }))
  expect(mentionable(many, [])).toHaveLength(6)
})

test('two letters are worth a search', () => {
  expect(['', 'a', '  ', 'ab'].map(worthSearching)).toEqual([false, false, false, true])
})
