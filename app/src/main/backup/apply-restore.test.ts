import { spawnSync } from 'node:child_process'
import { cpSync, mkdirSync, mkdtempSync, readdirSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { FakeDesktop } from '@tolvane/testkit/fake-desktop.ts'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { InterruptedWork } from './testing/interrupted-work.ts'
import { startOn } from './testing/profile.ts'

const PROGRAM = path.join(import.meta.dirname, 'testing/interrupted-work.ts')

const folder = mkdtempSync(path.join(tmpdir(), 'restore-'))
const backup = path.join(folder, 'mine.tolvanebackup')
/** The data of somebody whose process was killed, first without and then with a backup staged beside it. */
const unstaged = path.join(folder, 'unstaged')
const staged = path.join(folder, 'staged')

/** Without a keyring, so that every process can open the store. */
function desktopOn(place: string): FakeDesktop {
  const desktop = new FakeDesktop(place)
  desktop.secrets.missing = 'There is no keyring.'
  desktop.dialogs.fileToSave = backup
  desktop.dialogs.filesToOpen = [backup]
  return desktop
}

beforeAll(async () => {
  silence()
  const source = startOn(desktopOn(path.join(folder, 'source')))
  source.setOwner('the backup')
  await source.backUp()
  source.db.close()

  const app = startOn(desktopOn(path.join(folder, 'running')))
  app.setOwner('before') // which is only in the store's log yet
  cpSync(path.join(folder, 'running'), unstaged, { recursive: true })
  await app.restore()
  cpSync(path.join(folder, 'running'), staged, { recursive: true })
  app.db.close()
})
afterAll(() => rmSync(folder, { recursive: true }))

beforeEach(() => {
  silence()
  return () => vi.restoreAllMocks()
})

function silence(): void {
  for (const kind of ['log', 'error', 'warn', 'debug'] as const) vi.spyOn(console, kind).mockImplementation(() => {})
}

function copyOf(place: string): string {
  const copy = mkdtempSync(path.join(folder, 'copy-'))
  cpSync(place, copy, { recursive: true })
  return copy
}

/** Whose store it opens, what the user was told before, and what then lies there. */
function nextStart(place: string) {
  const desktop = desktopOn(place)
  const app = startOn(desktop)
  const owner = app.owner()
  app.db.close()
  return { owner, errors: desktop.lifecycle.errors, files: readdirSync(desktop.path('userData')) }
}

test.each<[string, string, Omit<InterruptedWork, 'folder' | 'changes'>, RegExp]>([
  ['killed while a backup is staged', unstaged, { ending: 'killed', backup }, /^(before )+(the backup )+$/],
  ['killed while the backup takes the place of the store', staged, { ending: 'killed' }, /^(the backup )+$/],
  ['killed while all goes back', staged, { ending: 'killed', isKeyStuck: true }, /^(the backup )+(before )+$/],
  ['left without a disk meanwhile', staged, { ending: 'disk gone' }, /^(the backup )+$/],
])('a process that is %s never costs a store', (_, place, work, expected) => {
  let owners = ''
  for (let changes = 0, isInterrupted = true; isInterrupted; changes++) {
    const here = copyOf(place)
    const ended = spawnSync(process.execPath, [PROGRAM, JSON.stringify({ folder: here, changes, ...work })])
    isInterrupted = ended.status !== 0
    if (isInterrupted) expect(ended.signal ?? String(ended.stderr)).toMatch(/SIGKILL|the next start tries again/)

    const { owner, errors, files } = nextStart(here)
    owners += `${owner} `
    expect(errors).toEqual([])
    if (owner !== 'the backup') continue
    expect(files.filter((name) => name.startsWith('restore.pending'))).toEqual([])
    const copies = files
      .filter((name) => name.includes('.before-restore-'))
      .map((name) => name.split('.before-restore-'))
    expect(copies.map(([name]) => name)).toEqual(expect.arrayContaining(['store.key.dev-insecure', 'tolvanemail.db']))
    expect(new Set(copies.map(([, stamp]) => stamp)).size).toBe(1)
  }
  expect(owners).toMatch(expected)
})

const UP = '{"version":1,"keyFileName":"../store.key"}'
const STAMP_UP = '{"version":1,"keyFileName":"store.key","stamp":"/../../x"}'

test.each([
  ['cut', 'json', '{"version":1,', 'The staged restore marker is unreadable.'],
  ['of another version', 'json', '{"version":2,"keyFileName":"store.key"}', 'The staged restore marker is invalid.'],
  ['with a path for the key', 'json', UP, 'The staged restore marker is invalid.'],
  ['with a path for the copies', 'json', STAMP_UP, 'The staged restore marker is invalid.'],
  ['without its database', 'db', null, 'The staged restore is incomplete.'],
  ['without its key', 'key', null, 'The staged restore is incomplete.'],
])('a restore %s is not applied, and the user knows it', (_, file, content, reason) => {
  const here = copyOf(staged)
  const changed = path.join(here, 'userData', `restore.pending.${file}`)
  if (content === null) rmSync(changed)
  else writeFileSync(changed, content)
  const { owner, errors, files } = nextStart(here)
  expect(owner).toBe('before')
  expect(errors).toEqual([
    { title: 'Your backup was not restored', text: `${reason}\n\nThe data from before is still in use.` },
  ])
  expect(files.sort()).toEqual(['store.key.dev-insecure', 'tolvanemail.db'])
})

test('a store that can’t make room stays, whatever bears the name of its copy', () => {
  const here = copyOf(staged)
  const file = (name: string) => path.join(here, 'userData', name)
  const marker = { version: 1, keyFileName: 'store.key.dev-insecure', stamp: '2026-03-01' }
  writeFileSync(file('restore.pending.json'), JSON.stringify(marker))
  mkdirSync(file('tolvanemail.db.before-restore-2026-03-01/kept'), { recursive: true })
  const { owner, errors } = nextStart(here)
  expect([owner, errors.length]).toEqual(['before', 1])
})

test('a store whose key is still staged gets it', () => {
  const here = copyOf(staged)
  const file = (name: string) => path.join(here, 'userData', name)
  for (const name of ['tolvanemail.db-wal', 'tolvanemail.db-shm', 'store.key.dev-insecure']) rmSync(file(name))
  renameSync(file('restore.pending.db'), file('tolvanemail.db'))
  expect(nextStart(here)).toMatchObject({ owner: 'the backup', errors: [] })
})

test('what lies staged without its marker counts for nothing', () => {
  const here = copyOf(staged)
  rmSync(path.join(here, 'userData/restore.pending.json'))
  const { owner, files } = nextStart(here)
  expect(owner).toBe('before')
  expect(files).toContain('restore.pending.db')
})
