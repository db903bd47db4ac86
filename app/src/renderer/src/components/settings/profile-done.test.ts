import { expect, test } from 'vitest'
import { DEFAULT_PROFILE } from '#shared/default-profile.ts'
import type { Profile } from '#shared/views/preferences.ts'
import { PERSONAL } from '../../testing/personal-profile.ts'
import { profileDone } from './profile-done.ts'

test.each<[string, Profile | undefined, boolean]>([
  ['not read yet', undefined, false],
  ['as shipped', DEFAULT_PROFILE, false],
  ['only the role', { ...DEFAULT_PROFILE, role: 'COO' }, false],
  ['a default with blanks around it', { ...PERSONAL, company: ' the company ' }, false],
  ['a place of blanks', { ...PERSONAL, jurisdiction: '  ' }, false],
  ['all four', PERSONAL, true],
  ['a role that only resembles the default', { ...PERSONAL, role: ' Executive ' }, true],
])('a profile is personal once every field is: %s', (_, profile, expected) => {
  expect(profileDone(profile)).toBe(expected)
})
