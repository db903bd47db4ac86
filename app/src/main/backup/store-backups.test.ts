/*
 * Runs backups and restores between two simulated desktops, with store files on disk and the
 * worker threads at work. A start lets a staged restore take the store's place and then opens the
 * store, so a second start on the same desktop plays the restart; the store is closed before it.
 * Dialog answers are set beforehand, by default to one backup file that the first desktop saves
 * and the second opens. The tests compare folder listings to see what is left behind.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setImmediate } from 'node:timers/promises'
import { connectToStore } from '@tolvane/core/db/store.ts'
import { ComposeRepo } from '@tolvane/core/repos/compose/compose.ts'
import { AccountRepo } from '@tolvane/core/repos/mailbox/accounts.ts'
import { FakeDesktop } from '@tolvane/testkit/fake-desktop.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import { startOn } from './testing/profile.ts'

let folder = ''
/** The machine that is backed up, and another one. */
let here: FakeDesktop
let there: FakeDesktop
let backup = ''

beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'backups-'))
  here = new FakeDesktop(path.join(folder, 'here'))
  there = new FakeDesktop(path.join(folder, 'there'))
  backup = path.join(folder, 'mine.tolvanebackup')
  here.dialogs.fileToSave = backup
  there.dialogs.filesToOpen = [backup]
  for (const kind of ['log', 'error'] as const) vi.spyOn(console, kind).mockImplementation(() => {})
  // Vitest runs the returned function after each test.
  return () => {
    vi.restoreAllMocks()
    rmSync(folder, { recursive: true })
  }
})

const filesOf = (desktop: FakeDesktop) => readdirSync(desktop.path('userData')).sort()
const fileOf = (desktop: FakeDesktop, name: string) => path.join(desktop.path('userData'), name)

test('the workspace moves to another machine as it was at one moment, while it is written to', async () => {
  const app = startOn(here)
  const { id: accountId } = new AccountRepo(app.db).connect({ email: 'ana@example.com' })
  const compose = new ComposeRepo(app.db)
  const draft = compose.create({ accountId, mode: 'new', subject: 'Offer', bodyText: 'Half a sen' })
  const content = Buffer.from([0, 255, 10])
  const [file] = compose.addAttachments(draft.id, draft.revision, [{ filename: 'offer.pdf', content }]).attachments
  // Every number is written as two halves in one transaction. Number 0 is there from the start, so
  // the table is never empty when it is counted.
  app.db.exec('CREATE TABLE written (number INTEGER, half INTEGER); INSERT INTO written VALUES (0, 1), (0, 2)')
  // It bears another process number than this one, so it goes only if the copy clears by the
  // beginning of the name.
  writeFileSync(fileOf(here, 'backup.snapshot-1.db'), 'what a killed backup has left')

  let isWritten = false
  // Set on failure too, or the loop below would never end.
  const written = app.backUp().finally(() => {
    isWritten = true
  })
  const insert = app.db.prepare('INSERT INTO written VALUES (?, ?)')
  for (let number = 1; !isWritten; number++) {
    app.db.transaction(() => [1, 2].map((half) => insert.run(number, half)))()
    // Gives the event loop a turn, in which the thread's messages arrive. Without it the backup
    // could not go on and the loop would not end.
    await setImmediate()
  }
  expect(await written).toEqual({ status: 'created', fileName: 'mine.tolvanebackup' })
  expect(here.dialogs.shown).toEqual([
    {
      title: 'Back up TolvaneMail local data',
      proposedName: 'TolvaneMail-backup-2026-03-01.tolvanebackup',
      filter: { name: 'TolvaneMail backup', extensions: ['tolvanebackup'] },
    },
  ])
  expect(filesOf(here).filter((name) => name.startsWith('backup'))).toEqual([])

  const before = startOn(there)
  before.setOwner('there')
  await before.secrets.jevCredentialStore().write('a key')
  await before.secrets.remoteNotificationCredentialStore().write('an address')
  await before.secrets.msalCacheStore().write('a sign-in')
  expect(await before.restore()).toEqual({ status: 'restarting', fileName: 'mine.tolvanebackup' })
  expect(readFileSync(fileOf(there, 'restore.pending.json'), 'utf8')).toBe('{"version":1,"keyFileName":"store.key"}')
  // The open store is still the old one; the staged one waits for the next start.
  expect(before.owner()).toBe('there')
  // A restore that is about to restart still counts as work, so that nothing new begins in the
  // time that is left.
  await expect(before.backUp()).rejects.toThrow('A backup or restore is still running.')
  // The restart comes 150 ms after the answer: at 149 nothing has happened yet, and one more sets
  // it off.
  await before.clock.advance(149)
  expect(there.lifecycle).toMatchObject({ relaunched: false, exitCode: null })
  await before.clock.advance(1)
  expect(there.lifecycle).toMatchObject({ relaunched: true, exitCode: 0 })
  before.db.close()

  const after = startOn(there)
  expect(new ComposeRepo(after.db).byId(draft.id)).toMatchObject({ subject: 'Offer', bodyText: 'Half a sen' })
  expect(new ComposeRepo(after.db).attachmentContent(draft.id, file?.id ?? '')).toEqual(content)
  // With numbers 0 to 7 there must be 16 rows, 2 * (7 + 1). A lost half or a gap makes the counts
  // differ, and SQLite gives 0 instead of 1.
  const isWhole = 'SELECT count(*) = 2 * (max(number) + 1) FROM written'
  expect(after.db.prepare(isWhole).pluck().get()).toBe(1)
  expect(there.lifecycle.errors).toEqual([])
  expect(filesOf(there).map((name) => name.replace(/\d{4}-\d\d-\d\dT[\d-]+Z$/, 'STAMP'))).toEqual([
    'msal.cache',
    'store.key',
    'store.key.before-restore-STAMP',
    'tolvanemail.db',
    'tolvanemail.db-shm',
    'tolvanemail.db-wal',
    'tolvanemail.db.before-restore-STAMP',
  ])
  after.db.close()
})

test('nothing is asked or written for a short password, nothing written for a dialog that was closed', async () => {
  const app = startOn(here)
  const before = filesOf(here)
  for (const work of [app.backUp, app.restore]) {
    // Nine characters, one too few. The password is checked before a dialog opens.
    await expect(work('nine char')).rejects.toThrow('Use a backup password with at least 10 characters.')
  }
  expect(here.dialogs.shown).toEqual([])
  here.dialogs.fileToSave = null
  const first = app.backUp()
  // The first call has marked itself as at work before it returns its promise, so an open dialog
  // is enough to refuse a second one.
  await expect(app.restore()).rejects.toThrow('A backup or restore is still running.')
  expect([await first, await app.restore()]).toEqual([{ status: 'cancelled' }, { status: 'cancelled' }])
  // Far beyond the 150 ms of a restart, so one that was set by mistake would show.
  await app.clock.advance(1000)
  expect(here.lifecycle.relaunched).toBe(false)
  expect(filesOf(here)).toEqual(before)
  app.db.close()
})

test('nothing stays of a backup or a restore that ends with the application', async () => {
  const app = startOn(here)
  await app.backUp()
  here.dialogs.filesToOpen = [backup]
  here.dialogs.fileToSave = path.join(folder, 'another.tolvanebackup')
  // Looks in two folders: the snapshot and the staged restore lie in the user data, the archive
  // where the user wants it.
  const unfinished = () =>
    [...filesOf(here), ...readdirSync(folder)].filter((name) => /snapshot|partial|pending/.test(name))
  for (const work of [app.backUp, app.restore]) {
    let running: Promise<unknown> | null = null
    // Goes on until a file of unfinished work is seen, and starts the work again if it ended
    // between two looks.
    while (unfinished().length === 0) {
      running ??= work().finally(() => {
        running = null // it was too quick, so the next one is caught
      })
      await setImmediate()
    }
    app.stop()
    expect(unfinished()).toEqual([])
    // Cut off, the work may fail or still succeed. It has to be over either way, or the next one
    // would be refused.
    await Promise.allSettled([running])
  }
  app.db.close()
})

test('a store that somebody reads for long is too busy to be backed up, and goes on as before', async () => {
  const app = startOn(here)
  const reader = connectToStore({ file: app.db.name, key: app.storeKey })
  // The transaction begins with its first read, so the SELECT is needed. What is written after it
  // can't be moved out of the log while this reader stays, and the copy may only begin with an
  // empty log.
  reader.exec('BEGIN; SELECT * FROM setting')
  app.setOwner('here')
  const busy = 'The local store is busy. Wait for the current sync to finish and try again.'
  await expect(app.backUp()).rejects.toThrow(busy)
  expect(readdirSync(folder)).toEqual(['here'])
  reader.close()
  expect(await app.backUp()).toMatchObject({ status: 'created' })
  app.db.close()
})

/**
 * A schema number above the newest known one. It is compared before openStore could change the
 * staged file.
 */
const NEWER = `DROP TABLE classification; INSERT INTO migration VALUES (9999, 'of-a-newer-version', '')`

test.each([
  ['damaged', '', -1000, 'That backup password is incorrect, or the backup file is damaged.'],
  [
    'of a newer version',
    NEWER,
    undefined,
    'This backup was created by a newer TolvaneMail version. Update the app first.',
  ],
])('a backup that is %s changes nothing, and says so', async (_, change, end, message) => {
  const source = startOn(here)
  source.db.exec(change)
  await source.backUp()
  source.db.close()
  // A negative end cuts off the last 1000 bytes, while undefined keeps the whole file.
  writeFileSync(backup, readFileSync(backup).subarray(0, end))

  const app = startOn(there)
  app.setOwner('there')
  const before = filesOf(there)
  await expect(app.restore()).rejects.toThrow(message)
  expect(filesOf(there)).toEqual(before)
  app.db.close()
  // Another start shows that nothing was left staged to replace the store.
  expect(startOn(there).owner()).toBe('there')
  expect(there.lifecycle.errors).toEqual([])
})

test('the store of an older version is brought up to date before it is staged', async () => {
  const source = startOn(here)
  // Without this table and its migration row the store passes for an older one, which openStore
  // has to migrate while it is staged.
  source.db.exec('DROP TABLE mail_recheck; DELETE FROM migration WHERE id = 25')
  await source.backUp()
  source.db.close()
  const app = startOn(there)
  await app.restore()
  // The staged file opens with the key of the machine it came from. A missing table would make the
  // query throw, so 0 means that it was created again, empty.
  const staged = connectToStore({ file: fileOf(there, 'restore.pending.db'), key: source.storeKey })
  expect(staged.prepare('SELECT count(*) FROM mail_recheck').pluck().get()).toBe(0)
  staged.close()
  app.db.close()
})
