import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { FakeDesktop } from '@tolvane/testkit/fake-desktop.ts'
import { fakeOutside } from '@tolvane/testkit/fake-outside.ts'
import { afterEach, beforeEach, expect, type Mock, test, vi } from 'vitest'
import { boot } from './boot.ts'
import { startApp } from './start.ts'

let folder: string
let desktop: FakeDesktop
let errors: Mock<typeof console.error>

beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'tolvane-'))
  desktop = new FakeDesktop(folder)
  vi.stubEnv('TOLVANE_DEV_INSECURE_KEY', undefined)
  vi.spyOn(console, 'log').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  errors = vi.spyOn(console, 'error').mockImplementation(() => {})
})

afterEach(async () => {
  await desktop.lifecycle.quit()
  vi.restoreAllMocks()
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true })
})

/** The next process of the same user. */
async function startAgain(): Promise<void> {
  await desktop.lifecycle.quit()
  vi.stubEnv('TOLVANE_DEV_INSECURE_KEY', undefined)
  const { secrets } = desktop
  desktop = Object.assign(new FakeDesktop(folder), { secrets })
}

test('what the user has arranged is there after a restart', async () => {
  boot(fakeOutside(desktop)).sidebar.renameItem('mail', 'Letters')
  await startAgain()
  const { sidebar, agents } = boot(fakeOutside(desktop))
  expect(sidebar.layout().map(({ id, items }) => [id, items[0]?.label])).toEqual([
    ['views', 'Letters'],
    ['awaiting', 'Needs decision'],
  ])
  expect(agents.all()).toHaveLength(6)
})

test('without a keyring a build from the source folder keeps a plain key, until a keyring has opened the store', async () => {
  const locked = 'The keyring is locked.'
  for (const [missing, custody] of [
    [locked, 'dev-insecure'],
    [null, 'keychain'],
    [locked, 'dev-insecure'],
    [null, 'keychain'],
  ]) {
    desktop.secrets.missing = missing
    expect(boot(fakeOutside(desktop)).secrets.keyCustody()).toBe(custody)
    await startAgain()
  }
  desktop.secrets.missing = locked
  expect(() => boot(fakeOutside(desktop))).toThrow('sealed with a keyring that is not open now')
})

test('a store that does not open ends the start with the reason', async () => {
  boot(fakeOutside(desktop))
  await startAgain()
  writeFileSync(path.join(desktop.path('userData'), 'tolvanemail.db'), 'no database '.repeat(1000))
  await startApp(fakeOutside(desktop))
  expect(errors).toHaveBeenCalledWith('[store] failed to open:', expect.any(Error))
  expect(desktop.lifecycle.errors).toEqual([
    { title: 'TolvaneMail cannot start', text: expect.stringContaining('wrong encryption key or corrupt file') },
  ])
  expect(desktop.lifecycle.exitCode).toBe(1)
  expect(desktop.windows.all()).toEqual([])
})
