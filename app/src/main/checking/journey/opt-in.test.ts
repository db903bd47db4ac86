import { mkdirSync, mkdtempSync, rmSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { resolveStatefulSmokePhase } from './opt-in.ts'

const PREFIX = path.join(tmpdir(), 'tolvanemail-stateful-smoke-')
const [profile, otherProfile, otherFolder] = [PREFIX, PREFIX, path.join(tmpdir(), 'tolvane-')].map((prefix) =>
  mkdtempSync(prefix),
) as [string, string, string]
const nested = path.join(otherFolder, path.basename(profile))
mkdirSync(nested)
const link = `${profile}-link`
symlinkSync(profile, link)
afterAll(() => {
  for (const folder of [link, profile, otherProfile, otherFolder]) rmSync(folder, { recursive: true })
})

/** What a right request says. */
const WISH = { TOLVANE_STATEFUL_SMOKE: '1', TOLVANE_STATEFUL_SMOKE_PHASE: 'verify', TOLVANE_TEST_USER_DATA: profile }

function resolve(wish: NodeJS.ProcessEnv, userData = profile, isPackaged = false) {
  return resolveStatefulSmokePhase({ isPackaged, path: () => userData }, wish)
}

test('a right request names its phase, and without one there is no journey', () => {
  expect(resolve(WISH)).toBe('verify')
  expect(resolve({ ...WISH, TOLVANE_STATEFUL_SMOKE_PHASE: 'exercise' })).toBe('exercise')
  const { TOLVANE_STATEFUL_SMOKE: _, ...rest } = WISH
  expect([resolve(rest), resolve(rest, profile, true)]).toEqual([undefined, undefined])
})

test.each<[refusal: string, wish: NodeJS.ProcessEnv, userData?: string]>([
  ['TOLVANE_STATEFUL_SMOKE must be exactly 1.', { TOLVANE_STATEFUL_SMOKE: 'true' }],
  ['TOLVANE_STATEFUL_SMOKE must be exactly 1.', { TOLVANE_STATEFUL_SMOKE: '' }],
  ['TOLVANE_STATEFUL_SMOKE requires TOLVANE_TEST_USER_DATA.', { TOLVANE_TEST_USER_DATA: ' ' }],
  ['TOLVANE_TEST_USER_DATA does not match the per-user data directory.', {}, otherProfile],
  ['The stateful smoke profile cannot be a symbolic link.', { TOLVANE_TEST_USER_DATA: link }],
  [
    'The stateful smoke profile must be a direct child of the OS temp directory.',
    { TOLVANE_TEST_USER_DATA: nested },
    nested,
  ],
  [
    'The stateful smoke profile must start with tolvanemail-stateful-smoke-.',
    { TOLVANE_TEST_USER_DATA: otherFolder },
    otherFolder,
  ],
  ['TOLVANE_STATEFUL_SMOKE_PHASE must be exercise or verify.', { TOLVANE_STATEFUL_SMOKE_PHASE: 'seed' }],
])('%s', (refusal, wish, userData) => {
  expect(() => resolve({ ...WISH, ...wish }, userData)).toThrow(refusal)
})

test('a packaged application refuses it', () => {
  expect(() => resolve(WISH, profile, true)).toThrow('TOLVANE_STATEFUL_SMOKE is forbidden in packaged builds.')
})
