import { expect, test } from 'vitest'
import { CHANNEL } from './channels.ts'

/** Peers know these under other names than the member's own. */
const RENAMED: Record<string, string> = {
  disconnectOutlook: 'disconnectMailbox',
  saveJevKey: 'jevSaveKey',
  removeJevKey: 'jevRemoveKey',
  checkJev: 'jevCheck',
  setJevStage: 'jevStage',
}

test('every member has a channel of its own, with its name in kebab case', () => {
  const expected = Object.keys(CHANNEL).map((member) => {
    const name = RENAMED[member] ?? member
    return `tolvane:${name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)}`
  })
  expect(Object.values(CHANNEL)).toEqual(expected)
  expect(new Set(expected).size).toBe(expected.length)
})
