import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, beforeEach, expect, onTestFinished, test } from 'vitest'
import type { Migration } from './migrations/migration.ts'
import { MIGRATIONS } from './migrations.ts'
import { openStore, schemaVersion } from './store.ts'

const folder = mkdtempSync(path.join(tmpdir(), 'store-'))
afterAll(() => rmSync(folder, { recursive: true }))

let file = ''
beforeEach(({ task }) => {
  file = path.join(folder, `${task.id}.db`)
})

test('the store opens with its own key only, and nothing of it can be read on disk', () => {
  const key = `a pass'phrase with "quotes''`
  const db = openStore({ file, key })
  db.prepare(`INSERT INTO setting VALUES ('note', 'Offer for Ana', '')`).run()
  expect(readFileSync(`${file}-wal`).includes('Offer for Ana')).toBe(false)
  db.close()
  expect(readFileSync(file).includes('Offer for Ana')).toBe(false)

  expect(() => openStore({ file, key: 'another' })).toThrow(
    expect.objectContaining({
      message: 'openStore: could not read the database — wrong encryption key or corrupt file.',
      cause: expect.objectContaining({ code: 'SQLITE_NOTADB' }),
    }),
  )
  const again = openStore({ file, key })
  expect(again.prepare('SELECT value FROM setting').pluck().get()).toBe('Offer for Ana')
  again.close()
})

test('no file is ever made without a key', () => {
  expect(() => openStore({ file, key: '' })).toThrow(
    'openStore: an encryption key is required for on-disk databases. Pass the key from the OS keychain, or use file: ":memory:" for tests.',
  )
  expect(existsSync(file)).toBe(false)
})

test('each migration runs once, and only those that are missing', () => {
  const applied: number[] = []
  const open = () => openStore({ file, key: 'k', onMigrate: ({ id }) => applied.push(id) })
  const db = open()
  expect(applied).toEqual(MIGRATIONS.map(({ id }) => id))
  expect(schemaVersion(db)).toBe(MIGRATIONS.length)
  db.exec(`
    ALTER TABLE sidebar_item DROP COLUMN focus;
    DELETE FROM migration WHERE id = 2;
    INSERT INTO migration VALUES (99, 'of-a-newer-build', '');
  `)
  db.close()

  applied.length = 0
  const older = open()
  expect(applied).toEqual([2])
  expect(schemaVersion(older)).toBe(99)
  older.close()
  open().close()
  expect(applied).toEqual([2])
})

test('a migration that fails leaves the store as the one before it made it', () => {
  const db = openStore({ file, key: 'k' })
  db.exec(`DELETE FROM migration WHERE id IN (12, 13, 14)`) // 12 wants to add a column that is there
  db.close()
  const applied: number[] = []
  expect(() => openStore({ file, key: 'k', onMigrate: ({ id }) => applied.push(id) })).toThrow('duplicate column name')
  expect(applied).toEqual([])
})

test('a migration can put another table in the place of one that Triage reads', () => {
  openStore({ file, key: 'k' }).close()
  const sql = `
    CREATE TABLE classification_next AS SELECT * FROM classification;
    DROP TABLE classification;
    ALTER TABLE classification_next RENAME TO classification`
  const migrations = MIGRATIONS as Migration[]
  migrations.push({ id: 1000, name: 'next', sql })
  onTestFinished(() => void migrations.pop())
  const db = openStore({ file, key: 'k' })
  expect(schemaVersion(db)).toBe(1000)
  db.close()
})

test('an index for speed is built anew when its definition changed, and only then', () => {
  const db = openStore({ file, key: 'k' })
  const speedIndexes = () =>
    db.prepare(`SELECT name, sql FROM sqlite_master WHERE name GLOB 'speed_*' ORDER BY name`).all()
  const current = speedIndexes()
  const schema = db.pragma('schema_version')
  openStore({ file, key: 'k' }).close()
  expect(db.pragma('schema_version')).toEqual(schema)

  db.exec(`
    DROP INDEX speed_message_list;
    CREATE INDEX speed_message_list ON message (subject);
    CREATE INDEX speed_of_old ON message (preview);
  `)
  openStore({ file, key: 'k' }).close()
  expect(speedIndexes()).toEqual(current)
  db.close()
})

test('the schema has every table, index and trigger that it should have', () => {
  const db = openStore({ file: ':memory:' })
  const count = (type: string, names: string) =>
    db
      .prepare(
        `SELECT count(*) FROM sqlite_master
          WHERE type = ? AND name GLOB ? AND name NOT GLOB '*_fts_*' AND name NOT GLOB 'sqlite_*' AND name NOT GLOB 'speed_*'`,
      )
      .pluck()
      .get(type, names)
  expect(count('table', '*')).toBe(37)
  expect(count('index', 'idx_*')).toBe(46)
  expect(
    db.prepare(`SELECT count(*) FROM sqlite_master WHERE type = 'trigger' AND name NOT GLOB 'speed_*'`).pluck().get(),
  ).toBe(6)
})

test('an account takes all its mail with it, and a search finds only mail that is there', () => {
  const db = openStore({ file: ':memory:' })
  db.exec(`
    INSERT INTO account (id, email, connected_at) VALUES ('a', 'ana@example.com', '');
    INSERT INTO thread (id, account_id) VALUES ('t', 'a');
    INSERT INTO message (id, thread_id, account_id, subject, attachment_text, received_at, ingested_at)
      VALUES ('m', 't', 'a', 'Offer', 'the small print', '', '');
    INSERT INTO compose_draft (id, account_id, thread_id, mode, origin, created_at, updated_at)
      VALUES ('d', 'a', 't', 'reply', 'human', '', '');
    UPDATE message SET is_read = 1;
  `)
  const found = (word: string) =>
    db.prepare('SELECT count(*) FROM message_fts WHERE message_fts MATCH ?').pluck().get(word)
  expect([found('offer'), found('print'), found('invoice')]).toEqual([1, 1, 0])
  db.exec(`DELETE FROM thread`)
  expect(found('offer')).toBe(0)
  expect(db.prepare('SELECT thread_id FROM compose_draft').all()).toEqual([{ thread_id: null }])
  db.exec(`DELETE FROM account`)
  expect(db.prepare('SELECT count(*) FROM compose_draft').pluck().get()).toBe(0)
})

test('the index over memory knows the forms of a word, and the latest wording only', () => {
  const db = openStore({ file: ':memory:' })
  db.exec(`
    INSERT INTO memory (id, statement, category, source_kind, confidence, created_at, updated_at)
      VALUES ('m', 'Ana signs contracts', 'person', 'thread', 'high', '', '');
  `)
  const found = (word: string) =>
    db.prepare('SELECT count(*) FROM memory_fts WHERE memory_fts MATCH ?').pluck().get(word)
  expect(found('contract')).toBe(1)
  db.exec(`UPDATE memory SET statement = 'Ana signs invoices'`)
  expect([found('contract'), found('invoice')]).toEqual([0, 1])
})
