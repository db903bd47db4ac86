import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { createBackupArchive, decryptBackupArchive } from './archive.ts'

const STORE_KEY = '0123456789abcdef'.repeat(4)
const PASSPHRASE = ' ten chars'
const CONTENT = Buffer.concat([Buffer.of(0, 255, 10, 13), Buffer.alloc(3_000_000, 'page')])
const DAMAGED = 'That backup password is incorrect, or the backup file is damaged.'

let folder = ''
beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'archive-'))
  writeFileSync(file('store.db'), CONTENT)
  return () => rmSync(folder, { recursive: true })
})

const file = (name: string) => path.join(folder, name)
const write = (change: object = {}) =>
  createBackupArchive({
    databasePath: file('store.db'),
    destination: file('backup'),
    storeKey: STORE_KEY,
    passphrase: PASSPHRASE,
    ...change,
  })
const read = (passphrase = PASSPHRASE) =>
  decryptBackupArchive({ source: file('backup'), destination: file('restored.db'), passphrase })

test('a backup gives back the key and every byte, and only its owner can read either file', async () => {
  await write()
  expect(readFileSync(file('backup')).subarray(0, 20).toString('latin1')).toBe('TOLVANEMAIL-BACKUP\0\x01')
  expect(statSync(file('backup'))).toMatchObject({ size: 129 + CONTENT.length, mode: 0o100600 })
  expect(await read()).toBe(STORE_KEY)
  expect(readFileSync(file('restored.db')).equals(CONTENT)).toBe(true)
  expect(statSync(file('restored.db')).mode).toBe(0o100600)
})

test.each<[string, string, (backup: Buffer) => Buffer]>([
  ['of another program', 'This file is not a supported TolvaneMail backup.', changed(17)],
  ['of another format', 'This file is not a supported TolvaneMail backup.', changed(19)],
  ['without a store', 'This is not a complete TolvaneMail backup.', (backup) => backup.subarray(0, 129)],
  ['with hardly more', DAMAGED, (backup) => backup.subarray(0, 130)],
  ['with another salt', DAMAGED, changed(20)],
  ['with another nonce', DAMAGED, changed(47)],
  ['with a changed key', DAMAGED, changed(48)],
  ['with a changed byte in its middle', DAMAGED, changed(1_500_000)],
  ['with a changed tag', DAMAGED, changed(128 + CONTENT.length)],
  ['cut short', DAMAGED, (backup) => backup.subarray(0, -1)],
])('a backup %s is refused, and nothing of it stays', async (_, message, damage) => {
  await write()
  writeFileSync(file('backup'), damage(readFileSync(file('backup'))))
  await expect(read()).rejects.toThrow(message)
  expect(readdirSync(folder).sort()).toEqual(['backup', 'store.db'])
})

function changed(position: number) {
  return (backup: Buffer) => {
    backup[position] = (backup[position] ?? 0) ^ 1
    return backup
  }
}

test('another password opens nothing, and a short one is not even tried', async () => {
  await write()
  await expect(read(PASSPHRASE.trim().padEnd(10))).rejects.toThrow(DAMAGED)
  await expect(read('nine char')).rejects.toThrow('Use a backup password with at least 10 characters.')
  expect(readdirSync(folder).sort()).toEqual(['backup', 'store.db'])
})

test.each([
  ['a store that can’t be read', { databasePath: '.' }, 'EISDIR'],
  ['a key that is none', { storeKey: STORE_KEY.toUpperCase() }, 'The local store key is not valid.'],
  ['a short password', { passphrase: 'nine char' }, 'Use a backup password with at least 10 characters.'],
])('%s leaves the backup from before', async (_, change, message) => {
  writeFileSync(file('backup'), 'from before')
  await expect(write(change)).rejects.toThrow(message)
  expect(readdirSync(folder).sort()).toEqual(['backup', 'store.db'])
  expect(readFileSync(file('backup'), 'utf8')).toBe('from before')
})

test('what a killed process left of the same backup goes, and only that', async () => {
  for (const name of ['backup.partial-1', 'other.partial-1']) writeFileSync(file(name), '')
  await write()
  expect(readdirSync(folder).sort()).toEqual(['backup', 'other.partial-1', 'store.db'])
})
