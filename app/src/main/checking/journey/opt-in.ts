import { lstatSync, realpathSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Desktop } from '@tolvane/desktop/desktop.ts'
import { TEST_USER_DATA_ENV } from '../test-profile.ts'

export const STATEFUL_SMOKE_ENV = 'TOLVANE_STATEFUL_SMOKE'
export const STATEFUL_SMOKE_PHASE_ENV = 'TOLVANE_STATEFUL_SMOKE_PHASE'
export const STATEFUL_SMOKE_PROFILE_PREFIX = 'tolvanemail-stateful-smoke-'

const PHASES = ['exercise', 'verify'] as const
export type StatefulSmokePhase = (typeof PHASES)[number]

/**
 * Which phase of the journey the environment asks this process for, or undefined. Every half-right wish is refused, so that
 * the journey never runs on somebody's own data. The test profile has to be in force by now.
 */
export function resolveStatefulSmokePhase(
  desktop: Pick<Desktop, 'isPackaged' | 'path'>,
  environment: NodeJS.ProcessEnv = process.env,
): StatefulSmokePhase | undefined {
  const wish = environment[STATEFUL_SMOKE_ENV]
  if (wish === undefined) return undefined
  if (wish !== '1') throw new Error(`${STATEFUL_SMOKE_ENV} must be exactly 1.`)
  if (desktop.isPackaged) throw new Error(`${STATEFUL_SMOKE_ENV} is forbidden in packaged builds.`)

  const given = environment[TEST_USER_DATA_ENV]?.trim()
  if (!given) throw new Error(`${STATEFUL_SMOKE_ENV} requires ${TEST_USER_DATA_ENV}.`)
  refuseOtherFolders(path.resolve(given), desktop.path('userData'))

  const phase = PHASES.find((name) => name === environment[STATEFUL_SMOKE_PHASE_ENV])
  if (!phase) throw new Error(`${STATEFUL_SMOKE_PHASE_ENV} must be exercise or verify.`)
  return phase
}

function refuseOtherFolders(profile: string, userData: string): void {
  const place = realpathSync(profile)
  if (!isSamePath(place, realpathSync(userData))) {
    throw new Error(`${TEST_USER_DATA_ENV} does not match the per-user data directory.`)
  }
  if (lstatSync(profile).isSymbolicLink()) throw new Error('The stateful smoke profile cannot be a symbolic link.')
  if (!isSamePath(path.dirname(place), realpathSync(tmpdir()))) {
    throw new Error('The stateful smoke profile must be a direct child of the OS temp directory.')
  }
  if (!path.basename(place).startsWith(STATEFUL_SMOKE_PROFILE_PREFIX)) {
    throw new Error(`The stateful smoke profile must start with ${STATEFUL_SMOKE_PROFILE_PREFIX}.`)
  }
}

/** Of real paths. On Windows the case of letters makes no difference. */
function isSamePath(one: string, other: string): boolean {
  return path.relative(one, other) === ''
}
