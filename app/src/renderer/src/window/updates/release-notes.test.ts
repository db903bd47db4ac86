/*
 * Checks which versions have notes to announce, and what a build says of itself. The notes come
 * from the shipped JSON file, so changing its entry for 0.2.0 can break these tests.
 */
import { expect, test } from 'vitest'
import manifest from '../../../../../package.json' with { type: 'json' }
import { buildIdentityText, releaseNotesFor, shouldShowWhatsNew } from './release-notes.ts'

test('only a version with notes of its own is announced, until they have been closed', () => {
  expect(releaseNotesFor('0.2.0')?.version).toBe('0.2.0')
  // Nothing was closed here, so it is the missing notes alone that keep these versions quiet.
  for (const version of ['0.2.8', '0.1.8', '', undefined]) expect(shouldShowWhatsNew(version, null)).toBe(false)
  expect(shouldShowWhatsNew('0.2.0', null)).toBe(true)
  expect(shouldShowWhatsNew('0.2.0', '0.1.8')).toBe(true)
  expect(shouldShowWhatsNew('0.2.0', '0.2.0')).toBe(false)
})

test('this version tells what is new in it', () => {
  // Ties the two JSON files together: a new package version fails here until the notes have an
  // entry for it with at least two highlights.
  expect(releaseNotesFor(manifest.version)?.highlights.length).toBeGreaterThan(1)
})

test('a build says what it is, and what nobody stamped', () => {
  const info = { version: '0.2.0', platform: 'win32', runtimeVersion: '24.24.0', channel: 'public' } as const
  const stamped = { ...info, revision: '0123456789abcdef0123456789abcdef01234567', builtAt: '2026-08-30' }
  expect(buildIdentityText(stamped, releaseNotesFor('0.2.0'))).toBe(
    'TolvaneMail 0.2.0\nChannel: public\nBuild: 0123456789ab\nBuilt: 2026-08-30\nRuntime: win32 / Node 24.24.0',
  )
  // Without a build date the date of the notes stands in; without notes as well, none is left.
  const bare = { ...info, revision: null, builtAt: null }
  expect(buildIdentityText(bare, releaseNotesFor('0.2.0'))).toContain('Build: not stamped\nBuilt: 2026-08-31\n')
  expect(buildIdentityText(bare, undefined)).toContain('Built: not stamped\n')
})
