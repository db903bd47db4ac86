import { DEFAULT_PROFILE } from '#shared/default-profile.ts'
import type { Profile } from '#shared/views/preferences.ts'

/** As they stand in the form. */
export const PROFILE_FIELDS = ['role', 'company', 'jurisdiction', 'descriptor'] as const satisfies (keyof Profile)[]

/** Agents may work unasked only once every field says something about this user. */
export function profileDone(profile: Profile | undefined): boolean {
  return profile !== undefined && PROFILE_FIELDS.every((field) => isPersonal(field, profile[field].trim()))
}

function isPersonal(field: keyof Profile, text: string): boolean {
  return text !== '' && text !== DEFAULT_PROFILE[field]
}
