import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { KeyringEntry } from './keyring.ts'
import { KeyringStorage } from './secret-storage.ts'

const TOKEN = 'refresh token ü'.repeat(10_000)

test('what one process seals, the next one opens with the key from the keyring', async () => {
  const entry = fakeEntry()
  const storage = new KeyringStorage(async () => entry)
  expect(storage.isAvailable()).toBe(false)
  expect(await storage.open(false)).toBeNull()
  const sealed = storage.seal(TOKEN)
  expect(sealed.includes('refresh')).toBe(false)

  const next = new KeyringStorage(async () => entry)
  await next.open(false)
  expect(next.unseal(sealed)).toBe(TOKEN)
})

test('changed, cut and foreign bytes are refused', async () => {
  const storage = new KeyringStorage(async () => fakeEntry())
  await storage.open(false)
  const sealed = storage.seal(TOKEN)
  const changed = Buffer.from(sealed)
  changed[40] ^= 1
  const other = new KeyringStorage(async () => fakeEntry())
  await other.open(false)
  for (const bytes of [changed, sealed.subarray(0, 20), Buffer.from(TOKEN), other.seal(TOKEN)])
    expect(() => storage.unseal(bytes)).toThrow()
})

test('without a keyring it gives the reason, and can be asked again', async () => {
  let isThere = false
  const storage = new KeyringStorage(async () => {
    if (!isThere) throw new Error('no keyring')
    return fakeEntry()
  })
  expect(await storage.open(false)).toBe('no keyring')
  expect(storage.isAvailable()).toBe(false)
  expect(() => storage.seal(TOKEN)).toThrow('not open')
  isThere = true
  expect(await storage.open(false)).toBeNull()
  expect(storage.isAvailable()).toBe(true)
})

test('a key that the keyring has lost or spoilt is never replaced in silence', async () => {
  const forgetful: KeyringEntry = { read: async () => null, write: async () => {} }
  const spoilt = fakeEntry('not a key')
  for (const entry of [forgetful, spoilt])
    expect(await new KeyringStorage(async () => entry).open(false)).toBe("the key in the system's keyring is damaged")
  expect(await spoilt.read()).toBe('not a key')
})

test('another keyring than the one that has sealed something gets no key', async () => {
  const entry = fakeEntry()
  expect(await new KeyringStorage(async () => entry).open(true)).toContain('it is another one')
  expect(await entry.read()).toBeNull()
})

const hasKeyring = ['dbus-run-session', 'gnome-keyring-daemon'].every(
  (program) => !spawnSync(program, ['--version'], { stdio: 'ignore' }).error,
)

test('gnome-keyring keeps the key over its own restart', async ({ skip }) => {
  skip(!hasKeyring, 'dbus-run-session and gnome-keyring-daemon are not installed')
  const home = mkdtempSync(path.join(tmpdir(), 'tolvane-'))
  onTestFinished(() => rmSync(home, { recursive: true }))
  const sealed = inKeyringSession(home, 'process.stdout.write(storage.seal("token").toString("hex"))')
  expect(sealed).toMatch(/^[0-9a-f]{74}$/)
  expect(inKeyringSession(home, `process.stdout.write(storage.unseal(Buffer.from("${sealed}", "hex")))`)).toBe('token')
})

/** Each time with a new bus and a new keyring service, which find only the files in `home`. */
function inKeyringSession(home: string, action: string): string {
  const module = (name: string) => JSON.stringify(path.join(import.meta.dirname, name))
  const program = `
    import { keyringEntry } from ${module('keyring.ts')}
    import { KeyringStorage } from ${module('secret-storage.ts')}
    import { sessionBus } from ${module('../bus/session-bus.ts')}
    const storage = new KeyringStorage(() => keyringEntry(sessionBus(), 'TolvaneMail', 'master-key'))
    const reason = await storage.open(false)
    if (reason) throw new Error(reason)
    ${action}
    process.exit()
  `
  const script = 'echo -n password | gnome-keyring-daemon --unlock --components=secrets > /dev/null && exec "$0" "$@"'
  const node = [process.execPath, '--input-type=module', '--eval', program]
  const env = { PATH: process.env.PATH, HOME: home, XDG_DATA_HOME: home, XDG_RUNTIME_DIR: home }
  const { stdout, stderr } = spawnSync('dbus-run-session', ['--', 'sh', '-c', script, ...node], {
    env,
    encoding: 'utf8',
  })
  return stdout || stderr
}

function fakeEntry(text: string | null = null): KeyringEntry {
  return {
    read: async () => text,
    write: async (written) => {
      text = written
    },
  }
}
