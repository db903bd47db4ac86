/*
 * Checks where the user data goes in a harness, in a checking mode and in an ordinary or packaged
 * launch. Each test has its own temporary folder and fake desktop, and changes to the environment
 * are undone after it.
 */
import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { FakeDesktop } from '@tolvane/testkit/fake-desktop.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { configureTestUserData } from './test-profile.ts'

let folder: string
let desktop: FakeDesktop

beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'tolvane-'))
  desktop = new FakeDesktop(path.join(folder, 'user'))
})

afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true })
})

test('all data moves to the folder of a harness', () => {
  const profile = path.join(folder, 'new/profile')
  // The blanks and the relative path are deliberate: the value must come back trimmed and resolved
  // against the working directory.
  vi.stubEnv('TOLVANE_TEST_USER_DATA', ` ${path.relative('.', profile)} `)
  expect(configureTestUserData(desktop)).toBe(profile)
  expect(desktop.path('userData')).toBe(profile)
  expect(desktop.path('sessionData')).toBe(path.join(profile, 'session'))
  expect(existsSync(path.join(profile, 'session'))).toBe(true)
})

test('a checking mode, even an empty one, gets a folder of its own', () => {
  // An empty value still counts as set, since the mode is tested against undefined.
  vi.stubEnv('TOLVANE_SMOKE', '')
  const profile = configureTestUserData(desktop) ?? ''
  expect(path.dirname(profile)).toBe(tmpdir())
  expect(desktop.path('userData')).toBe(profile)
  // This folder lies beside the test's own, so afterEach would not remove it.
  rmSync(profile, { recursive: true })
})

// Blanks trim to nothing and so ask for no folder. A packaged application ignores both variables.
test.each([
  ['an ordinary launch', false, {}],
  ['a folder of blanks', false, { TOLVANE_TEST_USER_DATA: '  ' }],
  ['a packaged application', true, { TOLVANE_TEST_USER_DATA: '/elsewhere', TOLVANE_SMOKE: 'mail' }],
])('%s keeps the user data where it is', (_launch, isPackaged, environment) => {
  for (const [name, value] of Object.entries(environment)) vi.stubEnv(name, value)
  desktop.isPackaged = isPackaged
  expect(configureTestUserData(desktop)).toBeUndefined()
  expect(desktop.path('userData')).toBe(path.join(folder, 'user/userData'))
})
