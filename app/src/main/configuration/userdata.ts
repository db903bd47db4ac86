import {
  closeSync,
  copyFileSync,
  existsSync,
  fsyncSync,
  mkdirSync,
  openSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import path from 'node:path'
import { DB_FILE_ENDINGS } from '@tolvane/core/db/store.ts'
import { DB_FILE, PREVIOUS_APP_NAME, PREVIOUS_DB_FILE } from '#shared/product.ts'

export interface MigrationPlan {
  readonly from: string
  readonly to: string
  readonly db: DbRename
}

/** The name of the database file in the old folder and in the new one. */
export interface DbRename {
  readonly from: string
  readonly to: string
}

export interface MigrationResult {
  readonly migrated: boolean
  /** Names as in the old folder, in its order; so too in `skipped`. */
  readonly copied: readonly string[]
  readonly skipped: readonly string[]
  /** Why there was nothing to carry over. */
  readonly reason?: string
}

/** Lies among the user's files once the former ones have come over. */
const CARRIED_MARK = 'carried-over'

/**
 * Brings the data of the former product over, once. A failure costs nothing but the mirror, which fills again. Who deletes
 * a store that doesn't open, to start afresh, must not get the same one back.
 */
export function carryOverPreviousUserData(userData: string): void {
  const from = path.join(path.dirname(userData), PREVIOUS_APP_NAME)
  if (isCarriedOver(userData)) return
  try {
    const { copied } = migrateUserData({ from, to: userData, db: { from: PREVIOUS_DB_FILE, to: DB_FILE } })
    if (copied.length === 0) return
    writeFileSync(path.join(userData, CARRIED_MARK), '')
    console.log(`[userdata] carried ${copied.length} file(s) over from ${from}: ${copied.join(', ')}`)
    console.log(
      '[userdata] the old directory is left in place. On macOS and Linux the sealed store key may not open under the new app name — if it does not, that copy is the way back.',
    )
  } catch (error) {
    console.error(`[userdata] could not carry data over from ${from}:`, error)
  }
}

/** Whether the files are the former product's, sealed under its name. */
export function isCarriedOver(userData: string): boolean {
  return existsSync(path.join(userData, CARRIED_MARK))
}

/** Copies the files of the old folder. Both folders keep all that they have. */
export function migrateUserData({ from, to, db }: MigrationPlan): MigrationResult {
  const reason = reasonToDecline({ from, to, db })
  if (reason) return { migrated: false, copied: [], skipped: [], reason }

  mkdirSync(to, { recursive: true })
  const names = readdirSync(from)
  const copied = names.filter((name) => isFile(path.join(from, name)) && !existsSync(path.join(to, renamed(name, db))))
  copyTogether(
    // The database comes last: once it is there, nothing is carried over any more.
    copied
      .toSorted((a, b) => Number(a === db.from) - Number(b === db.from))
      .map((name) => ({ source: path.join(from, name), target: path.join(to, renamed(name, db)) })),
  )
  return { migrated: copied.length > 0, copied, skipped: names.filter((name) => !copied.includes(name)) }
}

/** The database engine finds what belongs to a database by the database's name. */
export function renamed(name: string, db: DbRename): string {
  const belongsToIt = DB_FILE_ENDINGS.some((ending) => name === db.from + ending)
  return belongsToIt ? db.to + name.slice(db.from.length) : name
}

function reasonToDecline({ from, to, db }: MigrationPlan): string | undefined {
  if (from === to) return 'the old and new directories are the same'
  if (!existsSync(from)) return 'there is no previous directory to migrate'
  if (existsSync(path.join(to, db.to))) return 'the new directory already has a database of its own'
}

/** Follows links; one that leads nowhere, as engines leave behind, is no file. */
function isFile(file: string): boolean {
  return statSync(file, { throwIfNoEntry: false })?.isFile() ?? false
}

/**
 * No file takes its name before all are copied and on disk. A database without its key, or without the log of its last
 * changes, would be worse than none.
 */
function copyTogether(files: readonly { readonly source: string; readonly target: string }[]): void {
  const unfinished = (target: string) => `${target}.carried`
  try {
    for (const { source, target } of files) {
      copyFileSync(source, unfinished(target))
      flush(unfinished(target))
    }
    for (const { target } of files) renameSync(unfinished(target), target)
  } catch (error) {
    for (const { target } of files) rmSync(unfinished(target), { force: true })
    throw error
  }
}

function flush(file: string): void {
  const descriptor = openSync(file, process.platform === 'win32' ? 'r+' : 'r') // Windows flushes only what it may write
  try {
    fsyncSync(descriptor)
  } finally {
    closeSync(descriptor)
  }
}
