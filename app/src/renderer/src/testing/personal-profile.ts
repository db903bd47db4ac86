/*
 * Holds one made-up user profile that tests can share.
 */
import type { Profile } from '#shared/views/preferences.ts'

export const PERSONAL: Profile = {
  role: 'COO',
  company: 'Northwind Traders',
  descriptor: 'a regional industrial distributor',
  jurisdiction: 'Vellmark, Canada',
}
