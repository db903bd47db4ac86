import { expect, test } from 'vitest'
import { oneLine } from './one-line.ts'

test.each([
  ['  One\n\n two\t', 'One two'],
  ['a'.repeat(150), 'a'.repeat(150)],
  ['a'.repeat(151), `${'a'.repeat(147)}…`],
  [`${'a'.repeat(146)} ${'b'.repeat(9)}`, `${'a'.repeat(146)}…`],
  [`${'a'.repeat(146)}🚲${'b'.repeat(9)}`, `${'a'.repeat(146)}…`],
  [
    '> Is *Friday*\n>\n> > fine?\n\n~~At 9~~ At 10 for ~~*900*~~ 2*3*4 EUR: *Book ( https://a.example/?id=1 )*',
    'Is Friday fine? At 10 for 2*3*4 EUR: Book',
  ],
  ['~~~~ News ~~~~ about **Kestrel** > all', '~~~~ News ~~~~ about Kestrel > all'],
])('%j becomes %j', (text, line) => {
  expect(oneLine(text)).toBe(line)
})
