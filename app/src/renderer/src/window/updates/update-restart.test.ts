/*
 * Checks that the answer waits for the slowest editor and that one failure makes it false.
 */
import { expect, test } from 'vitest'
import { registerUpdateSave, saveOpenDrafts } from './update-restart.ts'

test('everything is saved only once every editor has said so', async () => {
  expect(await saveOpenDrafts()).toBe(true)
  const slow = Promise.withResolvers<boolean>()
  const endSlow = registerUpdateSave(() => slow.promise)
  const endBroken = registerUpdateSave(() => {
    // Thrown before there is any promise; it must count as a failed save, not break the whole
    // call.
    throw new Error('no draft')
  })
  let answer: boolean | undefined
  const saved = saveOpenDrafts().then((isSaved) => {
    answer = isSaved
  })
  await Promise.resolve()
  // The broken editor alone must not settle the answer.
  expect(answer).toBeUndefined()
  slow.resolve(true)
  await saved
  expect(answer).toBe(false)
  endBroken()
  expect(await saveOpenDrafts()).toBe(true)
  endSlow()
})
