import { createCipheriv, createDecipheriv, randomBytes, scryptSync } from 'node:crypto'
import { renameSync, rmSync, statSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { BACKUP_PASSWORD_LENGTH } from '#shared/backup-password.ts'
import { readFrom, removeFiles, writeNew } from './backup-files.ts'

/*
 * A backup is one file: a header (magic, version, salt, nonce), then, encrypted with a key that comes from the user's
 * password, the line with the store's key and the store's database as it lies on disk, and at the end the tag that proves
 * all of it.
 */

const MAGIC = Buffer.from('TOLVANEMAIL-BACKUP\0')
const VERSION = 1
const SALT_BYTES = 16
const IV_BYTES = 12
const TAG_BYTES = 16
const KEY_LINE_BYTES = 65
const HEADER_BYTES = MAGIC.length + 1 + SALT_BYTES + IV_BYTES

const PARTIAL = '.partial-'
const KEY_PATTERN = /^[0-9a-f]{64}$/
const TOO_SHORT = `Use a backup password with at least ${BACKUP_PASSWORD_LENGTH} characters.`
const WRONG_PASSPHRASE = 'That backup password is incorrect, or the backup file is damaged.'

export interface BackupToWrite {
  readonly databasePath: string
  readonly destination: string
  readonly storeKey: string
  readonly passphrase: string
}

export interface BackupToRead {
  readonly source: string
  /** Of the database. */
  readonly destination: string
  readonly passphrase: string
}

export function validateBackupPassphrase(passphrase: string): void {
  if (passphrase.length < BACKUP_PASSWORD_LENGTH) throw new Error(TOO_SHORT)
}

/** Until the backup is whole, a file that was at its place stays there. */
export async function createBackupArchive(backup: BackupToWrite): Promise<void> {
  const { databasePath, destination, storeKey, passphrase } = backup
  if (!KEY_PATTERN.test(storeKey)) throw new Error('The local store key is not valid.')
  const salt = randomBytes(SALT_BYTES)
  const iv = randomBytes(IV_BYTES)
  const cipher = createCipheriv('aes-256-gcm', archiveKey(passphrase, salt), iv)
  async function* archive() {
    yield Buffer.concat([MAGIC, Buffer.of(VERSION), salt, iv])
    yield cipher.update(`${storeKey}\n`, 'ascii')
    for await (const chunk of readFrom(databasePath)) yield cipher.update(chunk)
    yield cipher.final()
    yield cipher.getAuthTag()
  }

  const partial = partialBackup(destination)
  try {
    removeFiles(destination + PARTIAL)
    await writeNew(partial, archive())
    renameSync(partial, destination)
  } catch (error) {
    rmSync(partial, { force: true })
    throw error
  }
}

/** The name that a backup has until it is whole. */
export function partialBackup(destination: string): string {
  return destination + PARTIAL + process.pid
}

/** Gives the store's key. The database is at its place only if every byte of it is proven. */
export async function decryptBackupArchive({ source, destination, passphrase }: BackupToRead): Promise<string> {
  const { salt, iv, tag, contentEnd } = await readFrame(source)
  const decipher = createDecipheriv('aes-256-gcm', archiveKey(passphrase, salt), iv).setAuthTag(tag)
  let keyLine = Buffer.alloc(0)
  async function* database() {
    for await (const chunk of readFrom(source, { start: HEADER_BYTES, end: contentEnd - 1 })) {
      const content = decipher.update(chunk)
      const missing = KEY_LINE_BYTES - keyLine.length
      if (missing > 0) keyLine = Buffer.concat([keyLine, content.subarray(0, missing)])
      yield content.subarray(missing)
    }
    prove(decipher)
  }

  rmSync(destination, { force: true })
  try {
    await writeNew(destination, database())
    const [storeKey = '', rest] = keyLine.toString('latin1').split('\n')
    if (!KEY_PATTERN.test(storeKey) || rest !== '') throw new Error(WRONG_PASSPHRASE)
    return storeKey
  } catch (error) {
    rmSync(destination, { force: true })
    throw error
  }
}

/** All but the encrypted content. */
async function readFrame(source: string) {
  const { size } = statSync(source)
  if (size <= HEADER_BYTES + KEY_LINE_BYTES + TAG_BYTES) {
    throw new Error('This is not a complete TolvaneMail backup.')
  }
  const contentEnd = size - TAG_BYTES
  await using file = await open(source)
  const { buffer: header } = await file.read(Buffer.alloc(HEADER_BYTES), 0, HEADER_BYTES, 0)
  const { buffer: tag } = await file.read(Buffer.alloc(TAG_BYTES), 0, TAG_BYTES, contentEnd)
  if (!header.subarray(0, MAGIC.length).equals(MAGIC) || header[MAGIC.length] !== VERSION) {
    throw new Error('This file is not a supported TolvaneMail backup.')
  }
  const iv = header.subarray(-IV_BYTES)
  return { salt: header.subarray(MAGIC.length + 1, -IV_BYTES), iv, tag, contentEnd }
}

/** Slow on purpose, which is what makes guessing the password expensive. */
function archiveKey(passphrase: string, salt: Buffer): Buffer {
  validateBackupPassphrase(passphrase)
  return scryptSync(passphrase, salt, 32, { N: 32768, r: 8, p: 1, maxmem: 64 * 1024 * 1024 })
}

function prove(decipher: ReturnType<typeof createDecipheriv>): void {
  try {
    decipher.final()
  } catch (cause) {
    throw new Error(WRONG_PASSPHRASE, { cause })
  }
}
