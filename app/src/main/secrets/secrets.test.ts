/*
 * Tests Secrets on a fake desktop in a temporary folder that is new for each test: how the store
 * key is made, sealed, kept without a keyring and moved into one, and how credentials are written,
 * read and lost. Setting desktop.secrets.missing to a text takes the keyring away, and null brings
 * it back. Several tests open a second Secrets or store on the same folder, so that the answer
 * must come from the disk and not from an object's memory.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { FakeDesktop } from '@tolvane/testkit/fake-desktop.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { KeychainUnavailableError, SealedKeyUnreadableError } from './secret-errors.ts'
import { Secrets } from './secrets.ts'

let folder: string
let desktop: FakeDesktop
let secrets: Secrets

beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'secrets-'))
  desktop = new FakeDesktop(folder)
  secrets = new Secrets(desktop)
})

afterEach(() => {
  // Stubbed variables and console spies belong to the process, so they would reach into the next
  // test.
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
  rmSync(folder, { recursive: true })
})

const file = (name: string) => path.join(desktop.path('userData'), name)

test('the store key is made once, sealed, and for its owner alone', () => {
  // Custody is known only after a load, so asking earlier throws.
  expect(() => secrets.keyCustody()).toThrow('keyCustody() called before the store key was loaded.')
  const key = secrets.loadOrCreateStoreKey()
  expect(key).toMatch(/^[0-9a-f]{64}$/)
  expect(secrets.keyCustody()).toBe('keychain')
  expect(readFileSync(secrets.storeKeyPath()).includes(key)).toBe(false)
  // The mask drops the file type from the mode and leaves the permission bits.
  expect(statSync(secrets.storeKeyPath()).mode & 0o777).toBe(0o600)
  expect(new Secrets(desktop).loadOrCreateStoreKey()).toBe(key)
})

test('a key sealed for somebody else names its file and leaves it there', () => {
  secrets.loadOrCreateStoreKey()
  const other = new FakeDesktop(folder) // the same folder, another keyring
  expect(() => new Secrets(other).loadOrCreateStoreKey()).toThrow(SealedKeyUnreadableError)
  expect(() => new Secrets(other).loadOrCreateStoreKey()).toThrow(file('store.key'))
  // The file must stay, unlike a credential that does not open: the key may still open for the one
  // it was sealed for, and the store depends on it.
  expect(existsSync(file('store.key'))).toBe(true)
})

// Unpackaged, the switch may be '1' or unset; 'true' is refused. Packaged, even '1' gives no key.
test.each([
  { isPackaged: false, value: '1', custody: 'dev-insecure' },
  { isPackaged: false, value: undefined, custody: 'dev-insecure' },
  { isPackaged: false, value: 'true', custody: null },
  { isPackaged: true, value: '1', custody: null },
])('without a keyring, packaged: $isPackaged and the switch at $value gives: $custody', (given) => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'debug').mockImplementation(() => {})
  vi.stubEnv('TOLVANE_DEV_INSECURE_KEY', given.value)
  desktop.isPackaged = given.isPackaged
  desktop.secrets.missing = 'There is no keyring.'
  if (given.custody) {
    const key = secrets.loadOrCreateStoreKey()
    expect(secrets.keyCustody()).toBe(given.custody)
    expect(readFileSync(file('store.key.dev-insecure'), 'utf8')).toBe(key)
    expect(secrets.sealStoreKeyForCurrentUser(key)).toEqual({
      fileName: 'store.key.dev-insecure',
      blob: Buffer.from(key),
    })
    // Both custody cases store a plain key, but only the one with the switch set warns, and once
    // for the load and the sealing together.
    expect(warn).toHaveBeenCalledTimes(given.value ? 1 : 0)
  } else {
    expect(() => secrets.loadOrCreateStoreKey()).toThrow(KeychainUnavailableError)
    expect(() => secrets.sealStoreKeyForCurrentUser('a'.repeat(64))).toThrow(KeychainUnavailableError)
    // The refusal comes before anything is written: not even the data folder exists.
    expect(existsSync(desktop.path('userData'))).toBe(false)
  }
})

test('a store whose keyring is away gets no second key', () => {
  secrets.loadOrCreateStoreKey()
  vi.stubEnv('TOLVANE_DEV_INSECURE_KEY', '1')
  desktop.secrets.missing = 'There is no keyring.'
  expect(() => secrets.loadOrCreateStoreKey()).toThrow('sealed with a keyring that is not open now')
  // A new key could not open the existing store, so the switch must not produce a development key
  // beside the sealed one.
  expect(readdirSync(desktop.path('userData'))).toEqual(['store.key'])
})

test('a development key is sealed once there is a keyring, and goes when the keyring has opened it again', () => {
  vi.spyOn(console, 'debug').mockImplementation(() => {})
  desktop.secrets.missing = 'There is no keyring.'
  const key = secrets.loadOrCreateStoreKey()
  desktop.secrets.missing = null
  // The first load seals the development key and leaves the plain file. The second opens the
  // sealed key and removes the plain one. The third finds nothing more to do.
  for (const left of [['store.key', 'store.key.dev-insecure'], ['store.key'], ['store.key']]) {
    expect(secrets.loadOrCreateStoreKey()).toBe(key)
    expect(secrets.keyCustody()).toBe('keychain')
    expect(readdirSync(desktop.path('userData'))).toEqual(left)
  }
})

test('the key of a backup is sealed for this machine, if it is one', () => {
  const key = 'ab'.repeat(32)
  const { fileName, blob } = secrets.sealStoreKeyForCurrentUser(key)
  expect([fileName, desktop.secrets.unseal(blob)]).toEqual(['store.key', key])
  // Valid is 64 lowercase hex digits. These are uppercase, one digit short, and one line break too
  // long.
  for (const wrong of [key.toUpperCase(), key.slice(1), `${key}\n`]) {
    expect(() => secrets.sealStoreKeyForCurrentUser(wrong)).toThrow('The imported store key is not valid.')
  }
})

test('a credential is kept sealed, and one that never opens again is gone', async () => {
  const store = secrets.msalCacheStore()
  expect(await store.read()).toBeNull()
  await store.write('{"refresh":"token"}')
  expect(await secrets.msalCacheStore().read()).toBe('{"refresh":"token"}')
  expect(readFileSync(file('msal.cache')).includes('token')).toBe(false)

  // Not a sealed value, so unsealing fails; the read then answers null and deletes the file.
  writeFileSync(file('msal.cache'), 'torn')
  expect(await store.read()).toBeNull()
  expect(existsSync(file('msal.cache'))).toBe(false)
})

test('without a keyring no credential is written, lost or shown', async () => {
  const store = secrets.jevCredentialStore()
  await store.write('first')
  desktop.secrets.missing = 'There is no keyring.'
  // The switch is for the store key alone: credentials are still refused below.
  vi.stubEnv('TOLVANE_DEV_INSECURE_KEY', '1')
  expect(secrets.canSignIn()).toBe(false)
  await expect(store.write('second')).rejects.toThrow(KeychainUnavailableError)
  await expect(store.read()).rejects.toThrow(KeychainUnavailableError)
  // This credential was never written, so there is nothing to unseal and the missing keyring does
  // not matter.
  expect(await secrets.googleCacheStore().read()).toBeNull()

  desktop.secrets.missing = null
  // Still the first value, so neither the refused write nor the refused read touched the file.
  expect(await store.read()).toBe('first')
  secrets.clearJevCredential()
  // Clearing what is already gone must not throw.
  secrets.clearJevCredential()
  expect(await store.read()).toBeNull()
})

test('a write that fails says so and leaves nothing half done', async () => {
  // A folder in the file's place makes the write fail at its last step, the rename. The listing
  // below shows that the unfinished file was removed.
  mkdirSync(file('google.cache'), { recursive: true })
  await expect(secrets.googleCacheStore().write('token')).rejects.toThrow()
  expect(readdirSync(desktop.path('userData'))).toEqual(['google.cache'])
})
