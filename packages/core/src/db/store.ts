import Database from 'better-sqlite3-multiple-ciphers'
import type { Migration } from './migrations/migration.ts'
import { MIGRATIONS } from './migrations.ts'
import { updateSpeedIndexes } from './speed-indexes.ts'
import { dropTriageTable, updateTriageTable } from './triage-table.ts'

/** The open store. Whoever opened it closes it; the journal and the repositories only share it. */
export type Db = Database.Database

/** How the names of a database's files end: the database itself, and what the engine may keep beside it. */
export const DB_FILE_ENDINGS = ['', '-wal', '-shm', '-journal']

export interface StoreOptions {
  /** ':memory:' gives a store that lasts as long as its connection. */
  readonly file: string
  /** The passphrase of the file. A store in memory has none. */
  readonly key?: string
  readonly onMigrate?: OnMigrate
}

export type OnMigrate = (migration: Pick<Migration, 'id' | 'name'>) => void

/** Opens the store, makes it if it is new, and brings an older one up to date. */
export function openStore({ file, key, onMigrate }: StoreOptions): Db {
  const db = connectToStore({ file, key })
  try {
    db.pragma('journal_mode = WAL')
    db.pragma('foreign_keys = ON')
    db.pragma('synchronous = NORMAL')
    db.pragma('busy_timeout = 5000')
    db.pragma(`cache_size = -${cacheKilobytes(db)}`)
    db.pragma('temp_store = MEMORY') // a file would hold what is sorted in the clear
    db.pragma('secure_delete = OFF') // all is encrypted, and to overwrite what goes takes as long as to write it
    db.pragma('wal_autocheckpoint = 2000') // a page of mail fills 1,000, and then tidies up after itself
    migrate(db, onMigrate)
    updateTriageTable(db)
    updateSpeedIndexes(db)
    return db
  } catch (error) {
    db.close()
    throw error
  }
}

/**
 * Lists and counts go through the indexes, which are about a thirtieth of a store: 64 MB with 100,000 messages. What isn't
 * kept in memory is read and decrypted for each of them. Only what they have read takes memory.
 */
function cacheKilobytes(db: Db): number {
  const pages = db.pragma('page_count', { simple: true }) as number
  const megabytes = Math.round((pages * 4096) / 30 / 2 ** 20)
  return Math.min(Math.max(megabytes, 64), 400) * 1024
}

/** Takes the store as it is. */
export function connectToStore({ file, key }: Pick<StoreOptions, 'file' | 'key'>): Db {
  if (file === ':memory:') return new Database(file)
  if (!key) {
    throw new Error(
      'openStore: an encryption key is required for on-disk databases. Pass the key from the OS keychain, or use file: ":memory:" for tests.',
    )
  }
  const db = new Database(file)
  try {
    unlock(db, key)
    return db
  } catch (error) {
    db.close()
    throw error
  }
}

/** The first read shows whether the key fits: setting one never fails. */
function unlock(db: Db, key: string): void {
  db.pragma(`key = '${key.replaceAll("'", "''")}'`)
  try {
    db.prepare('SELECT count(*) FROM sqlite_master').get()
  } catch (cause) {
    throw new Error('openStore: could not read the database — wrong encryption key or corrupt file.', { cause })
  }
}

/** Applies every migration that the store has not recorded, each in a transaction of its own. */
export function migrate(db: Db, onMigrate?: OnMigrate): void {
  db.exec(`
    CREATE TABLE IF NOT EXISTS migration (
      id         INTEGER PRIMARY KEY,
      name       TEXT NOT NULL,
      applied_at TEXT NOT NULL
    )
  `)
  const applied = new Set(db.prepare('SELECT id FROM migration').pluck().all())
  const apply = db.transaction(({ id, name, sql }: Migration) => {
    db.exec(sql)
    db.prepare('INSERT INTO migration (id, name, applied_at) VALUES (?, ?, ?)').run(id, name, new Date().toISOString())
  })
  const pending = MIGRATIONS.filter(({ id }) => !applied.has(id))
  if (pending.length > 0) dropTriageTable(db)
  for (const migration of pending) {
    apply(migration)
    onMigrate?.({ id: migration.id, name: migration.name })
  }
}

/** The newest migration that the store has recorded, or 0. */
export function schemaVersion(db: Db): number {
  return db.prepare<[], number>('SELECT coalesce(max(id), 0) FROM migration').pluck().get() ?? 0
}
