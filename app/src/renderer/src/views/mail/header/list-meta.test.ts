/*
 * Checks the count beside the title, for mail and for drafts.
 */
import { expect, test } from 'vitest'
import { listMeta } from './list-meta.ts'

// The first row has drafts and still reads as unavailable, because `loaded` is checked first.
// "About" is left out at zero, even with more to come.
test.each([
  [{ loaded: false, total: 0, drafts: true }, 'Count unavailable'],
  [{ loaded: true, total: 1, drafts: false }, '1 conversations'],
  [{ loaded: true, total: 1204, drafts: false }, `${(1204).toLocaleString()} conversations`],
  [{ loaded: true, total: 250, drafts: false, hasMore: true }, 'About 250 conversations'],
  [{ loaded: true, total: 0, drafts: false, hasMore: true }, '0 conversations'],
  [{ loaded: true, total: 1, drafts: true }, '1 draft · written in TolvaneMail'],
  [{ loaded: true, total: 0, drafts: true }, '0 drafts · written in TolvaneMail'],
])('%j reads "%s"', (list, text) => {
  expect(listMeta(list)).toBe(text)
})
