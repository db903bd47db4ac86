import type { Profile } from '#shared/views/preferences.ts'

/** What the store answers until the user has said who they are. It keeps the same texts itself. */
const DEFAULT_ROLE = 'executive'
const DEFAULT_COMPANY = 'the company'
const DEFAULT_DESCRIPTOR = 'a business'
const DEFAULT_JURISDICTION = ''

export const DEFAULT_PROFILE: Profile = {
  role: DEFAULT_ROLE,
  company: DEFAULT_COMPANY,
  descriptor: DEFAULT_DESCRIPTOR,
  jurisdiction: DEFAULT_JURISDICTION,
}

/** As they stand in the form. */
export const PROFILE_FIELDS = ['role', 'company', 'jurisdiction', 'descriptor'] as const satisfies (keyof Profile)[]

/** Agents may work unasked only once every field says something about this user. */
export function profileDone(profile: Profile | undefined): boolean {
  return profile !== undefined && PROFILE_FIELDS.every((field) => isPersonal(field, profile[field].trim()))
}

function isPersonal(field: keyof Profile, text: string): boolean {
  return text !== '' && text !== DEFAULT_PROFILE[field]
}
