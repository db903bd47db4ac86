/*
 * Checks that the newest registration still standing answers, though one target registers twice.
 */
import { expect, test } from 'vitest'
import { activeThread, registerActiveThread } from './active-thread.ts'

test('the newest conversation answers, in whatever order they go', () => {
  const [inbox, thread] = [{ reply() {} }, { reply() {} }]
  const endFirst = registerActiveThread(inbox)
  const endSecond = registerActiveThread(thread)
  const endThird = registerActiveThread(inbox)
  endFirst()
  // Ending twice must do nothing, or the later registration of the same target would go too.
  endFirst()
  expect(activeThread()).toBe(inbox)
  endThird()
  expect(activeThread()).toBe(thread)
  endSecond()
  expect(activeThread()).toBeUndefined()
})
