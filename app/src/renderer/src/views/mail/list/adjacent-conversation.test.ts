/*
 * Checks the step in both directions from inside a list, from its ends and from a selection that
 * it does not hold.
 */
import { expect, test } from 'vitest'
import { adjacentConversation } from './adjacent-conversation.ts'

test.each([
  ['abc', 'b', 'c', 'a'],
  ['abc', 'a', 'b', undefined],
  ['abc', 'c', undefined, 'b'],
  ['abc', 'archived meanwhile', 'a', 'c'],
  ['abc', undefined, 'a', 'c'],
  ['', 'a', undefined, undefined],
])('in the list "%s", after %s comes %s and before it %s', (list, selected, next, previous) => {
  // Spreading gives one row per letter, so 'archived meanwhile' matches no row and '' makes an
  // empty list.
  const rows = [...list].map((threadId) => ({ threadId }))
  expect(adjacentConversation(rows, selected, 'next')?.threadId).toBe(next)
  expect(adjacentConversation(rows, selected, 'previous')?.threadId).toBe(previous)
})
