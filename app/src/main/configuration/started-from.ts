import { hash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import path from 'node:path'
import { type Install, writtenSettings } from './env-file.ts'
import { loadRouting } from './routing-files.ts'

const BUILT_FILES = ['main/index.js', 'preload/index.js', 'renderer/index.html']

/**
 * Gives a question for later: has somebody changed or moved the built code, or the settings that are written by hand, so
 * that a new start from the source folder would read something else? A packaged application changes only by its updates.
 */
export function changesSince(install: Install): () => boolean {
  const then = install.isPackaged ? null : startedFrom(install)
  return () => {
    if (then === null) return false
    const now = startedFrom(install)
    return now === null || now.files !== then.files || hasNewSettings(then.settings, now.settings)
  }
}

/** Null when the folder has gone. */
function startedFrom(install: Install) {
  const built = path.join(path.dirname(process.argv[1] ?? ''), '..')
  try {
    const code = BUILT_FILES.map((file) => hash('sha256', readFileSync(path.join(built, file))))
    return { files: JSON.stringify([code, loadRouting(install)]), settings: writtenSettings(install) }
  } catch {
    return null
  }
}

type Settings = Readonly<Record<string, string>>

/** What Setup has written since is known to this process. */
function hasNewSettings(then: Settings, now: Settings): boolean {
  return Object.keys({ ...then, ...now }).some((key) => {
    const value = now[key] ?? ''
    return value !== (then[key] ?? '') && value !== (process.env[key] ?? '')
  })
}
