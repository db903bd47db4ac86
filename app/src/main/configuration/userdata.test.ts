import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { carryOverPreviousUserData, migrateUserData, renamed } from './userdata.ts'

let folder: string
let from: string
let to: string
const db = { from: 'harlune.db', to: 'tolvanemail.db' }

beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'userdata-'))
  from = path.join(folder, 'Harlune')
  to = path.join(folder, 'TolvaneMail')
})
afterEach(() => {
  vi.restoreAllMocks()
  rmSync(folder, { recursive: true })
})

function fill(folder: string, files: Record<string, string>): void {
  mkdirSync(folder, { recursive: true })
  for (const [name, text] of Object.entries(files)) writeFileSync(path.join(folder, name), text, { mode: 0o600 })
}

function filesOf(folder: string): Record<string, string> {
  const names = readdirSync(folder, { withFileTypes: true }).filter((entry) => entry.isFile())
  return Object.fromEntries(names.map(({ name }) => [name, readFileSync(path.join(folder, name), 'utf8')]))
}

const OLD = { '.env': 'e', 'harlune.db': 'd', 'harlune.db-shm': 's', 'harlune.db-wal': 'w', 'store.key': 'k' }
const CARRIED = {
  '.env': 'e',
  'store.key': 'k',
  'tolvanemail.db': 'd',
  'tolvanemail.db-shm': 's',
  'tolvanemail.db-wal': 'w',
}

test('every file comes over once, the database and what belongs to it under its new name', () => {
  fill(from, OLD)
  mkdirSync(path.join(from, 'Cache'))
  symlinkSync('nowhere', path.join(from, 'lock'))
  const result = migrateUserData({ from, to, db })
  expect(result).toEqual({ migrated: true, copied: Object.keys(OLD), skipped: ['Cache', 'lock'] })
  expect(filesOf(to)).toEqual(CARRIED)
  expect(filesOf(from)).toEqual(OLD)
  expect(statSync(path.join(to, 'store.key')).mode & 0o777).toBe(0o600)

  fill(to, { 'tolvanemail.db': 'newer' })
  expect(migrateUserData({ from, to, db })).toEqual({
    migrated: false,
    copied: [],
    skipped: [],
    reason: 'the new directory already has a database of its own',
  })
  expect(filesOf(to)['tolvanemail.db']).toBe('newer')
})

test('what the new installation has stays', () => {
  fill(from, OLD)
  fill(to, { 'store.key': 'ours' })
  expect(migrateUserData({ from, to, db }).skipped).toEqual(['store.key'])
  expect(filesOf(to)).toEqual({ ...CARRIED, 'store.key': 'ours' })
})

test('a carry-over that fails half-way leaves nothing, and the next one does it all', () => {
  fill(from, OLD)
  const inTheWay = path.join(to, 'store.key.carried') // the last file to be copied before the database
  mkdirSync(inTheWay, { recursive: true })
  expect(() => migrateUserData({ from, to, db })).toThrow()
  expect(filesOf(to)).toEqual({})

  rmSync(inTheWay, { recursive: true })
  writeFileSync(inTheWay, 'torn') // as a crash would leave it
  expect(migrateUserData({ from, to, db }).copied).toEqual(Object.keys(OLD))
  expect(filesOf(to)).toEqual(CARRIED)
})

test('the start goes on whatever becomes of it, and the log says so', () => {
  const log = vi.spyOn(console, 'log').mockImplementation(() => {})
  const error = vi.spyOn(console, 'error').mockImplementation(() => {})
  carryOverPreviousUserData(to)
  expect([log, error].map((spy) => spy.mock.calls.length)).toEqual([0, 0])

  fill(from, OLD)
  writeFileSync(to, 'no folder')
  carryOverPreviousUserData(to)
  expect(error).toHaveBeenCalledWith(`[userdata] could not carry data over from ${from}:`, expect.any(Error))

  rmSync(to)
  carryOverPreviousUserData(to)
  expect(log.mock.calls[0]).toEqual([
    `[userdata] carried 5 file(s) over from ${from}: .env, harlune.db, harlune.db-shm, harlune.db-wal, store.key`,
  ])
})

test('what the user deletes to begin anew does not come over a second time', () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  fill(from, OLD)
  carryOverPreviousUserData(to)
  for (const name of ['store.key', 'tolvanemail.db']) rmSync(path.join(to, name))
  carryOverPreviousUserData(to)
  expect(Object.keys(filesOf(to))).not.toContain('store.key')
  expect(Object.keys(filesOf(to))).not.toContain('tolvanemail.db')
})

test('only the database and its own files change their names', () => {
  const names = ['harlune.db-journal', 'harlune.db.backup', 'harlune.db-old', 'Harlune.db', 'store.key']
  expect(names.map((name) => renamed(name, db))).toEqual(['tolvanemail.db-journal', ...names.slice(1)])
})

test('the same folder is no predecessor', () => {
  expect(migrateUserData({ from, to: from, db }).reason).toBe('the old and new directories are the same')
  expect(migrateUserData({ from, to, db }).reason).toBe('there is no previous directory to migrate')
})
