import { errorStatus, outage } from './provider-failures.ts'

export interface LocationRequest {
  readonly noun: 'folder' | 'label'
  readonly name: string
  /** As the user knows it. */
  readonly provider: string
}

/** Why the provider refused the new folder or label, in a sentence for the user. Null when we can't say it better. */
export function createLocationFailure(failure: unknown, { noun, name, provider }: LocationRequest): string | null {
  switch (errorStatus(failure)) {
    case 409:
      return `A ${noun} named “${name}” already exists in ${provider}.`
    case 400:
      return `${provider} did not accept “${name}” as a ${noun} name. Try a different name.`
    default:
      return outage(failure, provider)
  }
}
