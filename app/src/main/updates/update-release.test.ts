/*
 * Checks which title and notes are kept from what a publisher sends: trimmed, cut to length, and
 * nothing at all without readable notes.
 */
import { expect, test } from 'vitest'
import { updateRelease } from './update-release.ts'

const version = '0.1.9'
/**
 * The null must not break the search for the entry whose version matches.
 */
const list = [{ version: '0.1.8', note: 'Old notes' }, null, { version, note: ' New notes\n' }]

test.each([
  [
    { name: 'Notes', notes: 'Keep these.' },
    { title: 'Notes', notes: 'Keep these.' },
  ],
  [
    { name: ' Smoother ', notes: list },
    { title: 'Smoother', notes: 'New notes' },
  ],
  [{ notes: list.slice(0, 1) }, undefined],
  [{ name: 'Notes', notes: ' \n' }, undefined],
  [{ name: 'Notes', notes: { html: 'No' } }, undefined],
  [
    { name: 'n'.repeat(300), notes: 't'.repeat(9000) },
    { title: 'n'.repeat(200), notes: 't'.repeat(8000) },
  ],
])('of %j the screens show %j', (said, shown) => {
  expect(updateRelease({ version, ...said })).toEqual(shown)
})
