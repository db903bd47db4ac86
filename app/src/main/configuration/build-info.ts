import { readFileSync } from 'node:fs'
import path from 'node:path'

export interface BuildIdentity {
  /** The source revision, or null in a build that nobody stamped. */
  readonly revision: string | null
  /** Only the signed release says `public`. */
  readonly channel: 'public' | 'development'
  /** A day in UTC. */
  readonly builtAt: string | null
}

/** What the release stamped into the application's manifest. */
export function readBuildIdentity(appPath: string): BuildIdentity {
  const { buildRevision, releaseChannel, buildDate } = readManifest(appPath)
  return {
    revision: matches(buildRevision, /^[0-9a-f]{40}$/i) ? buildRevision.toLowerCase() : null,
    channel: releaseChannel === 'public' ? 'public' : 'development',
    builtAt: matches(buildDate, /^\d{4}-\d{2}-\d{2}$/) ? buildDate : null,
  }
}

function readManifest(appPath: string): Record<string, unknown> {
  try {
    return Object(JSON.parse(readFileSync(path.join(appPath, 'package.json'), 'utf8')))
  } catch {
    return {}
  }
}

function matches(value: unknown, pattern: RegExp): value is string {
  return typeof value === 'string' && pattern.test(value)
}
