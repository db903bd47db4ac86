import type { Profile } from './views/preferences.ts'

/** What the store answers until the user has said who they are. */
export const DEFAULT_PROFILE: Profile = {
  role: 'executive',
  company: 'the company',
  descriptor: 'a business',
  jurisdiction: '',
}
