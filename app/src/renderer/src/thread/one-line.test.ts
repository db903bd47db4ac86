import { expect, test } from 'vitest'
import { oneLine } from './one-line.ts'

test.each([
  ['  One\n\n two\t', 'One two'],
  ['a'.repeat(150), 'a'.repeat(150)],
  ['a'.repeat(151), `${'a'.repeat(147)}…`],
  [`${'a'.repeat(146)} ${'b'.repeat(9)}`, `${'a'.repeat(146)}…`],
  [`${'a'.repeat(146)}🚲${'b'.repeat(9)}`, `${'a'.repeat(146)}…`],
])('%j becomes %j', (text, line) => {
  expect(oneLine(text)).toBe(line)
})
