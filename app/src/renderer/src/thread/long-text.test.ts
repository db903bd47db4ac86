import { expect, test } from 'vitest'
import { piecesOf } from './long-text.ts'

const [a, b] = ['a'.repeat(600), 'b'.repeat(600)]

test.each([
  ['nothing', '', ['']],
  ['a short text', `${a} b`, [`${a} b`]],
  ['lines', `${a}\nb ${b}`, [`${a}\n`, `b ${b}`]],
  ['words', `${a} ${b}`, [`${a} `, b]],
  ['a single word', `${a}${b}`, [`${a}${b.slice(200)}`, b.slice(0, 200)]],
  ['emoji', `a${'🚲'.repeat(500)}`, [`a${'🚲'.repeat(499)}`, '🚲']],
])('in pieces: %s', (_name, text, pieces) => {
  expect(piecesOf(text)).toEqual(pieces)
})
