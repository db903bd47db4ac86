import { type FieldReader, type FieldReaders, readFields } from './setting-fields.ts'

/** Who the agents work for. */
export interface Profile {
  readonly role: string
  readonly company: string
  /** What kind of business the company is. */
  readonly descriptor: string
  /** Where the company operates, or empty. */
  readonly jurisdiction: string
}

export const PROFILE_FIELDS: FieldReaders<Profile> = {
  role: words('executive'),
  company: words('the company'),
  descriptor: words('a business'),
  jurisdiction: words(''),
}

export const DEFAULT_PROFILE = readFields(PROFILE_FIELDS, {})

function words(fallback: string): FieldReader<string> {
  return (stored) => (typeof stored === 'string' && stored.trim()) || fallback
}
