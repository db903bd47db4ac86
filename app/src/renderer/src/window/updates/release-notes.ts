import type { AppInfo } from '#shared/views/status.ts'
import shipped from '../../../../../release-notes.json' with { type: 'json' }

export interface ReleaseNotes {
  readonly version: string
  /** Such as "2026-08-31". */
  readonly date: string
  readonly title: string
  readonly summary: string
  readonly highlights: readonly ReleaseHighlight[]
}

export interface ReleaseHighlight {
  readonly title: string
  readonly detail: string
}

/** Of that very version. Most have none. */
export function releaseNotesFor(version: string | undefined): ReleaseNotes | undefined {
  return shipped.releases.find((release) => release.version === version)
}

/** Each version is announced until the user has closed its notes. */
export function shouldShowWhatsNew(version: string | undefined, seenVersion: string | null): boolean {
  return releaseNotesFor(version) !== undefined && seenVersion !== version
}

/** Which build runs here, for a report to us. It names neither the user nor their mailbox. */
export function buildIdentityText(info: AppInfo, notes: ReleaseNotes | undefined): string {
  return [
    `TolvaneMail ${info.version}`,
    `Channel: ${info.channel}`,
    `Build: ${info.revision?.slice(0, 12) ?? 'not stamped'}`,
    `Built: ${info.builtAt ?? notes?.date ?? 'not stamped'}`,
    `Runtime: ${info.platform} / Node ${info.runtimeVersion}`,
  ].join('\n')
}
