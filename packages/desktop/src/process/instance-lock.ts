import { createHash } from 'node:crypto'
import { mkdirSync, openSync, rmSync } from 'node:fs'
import net from 'node:net'
import path from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { text } from 'node:stream/consumers'
import { setTimeout } from 'node:timers/promises'

const SQLITE_BUSY = 5
const PATIENCE_MS = 15_000
/** What the first process says when it ends. An earlier version says nothing, and stays. */
const MAKES_ROOM = 'makes room'

/**
 * Lets one process at a time work with a folder. A database in it is the lock: the system frees it with the process,
 * killed or not, and never gives it to two. The socket beside it only tells the first process of a second launch, and
 * whether that makes room.
 *
 * Gives null when another process has the lock and stays, or when one that was to end doesn't.
 * The lock holds while the answer is kept.
 */
export async function takeInstanceLock(
  folder: string,
  isRestart: boolean,
  makesRoom: () => boolean,
): Promise<DatabaseSync | null> {
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const address = noticeAddress(folder)
  const deadline = Date.now() + PATIENCE_MS
  let held = lock(folder)
  while (!held) {
    const stays = !isRestart && (await tellFirst(address)) === ''
    if (stays || Date.now() > deadline) return null
    // Two that start together can both find it taken, and nobody who listens.
    await setTimeout(20 + Math.random() * 60)
    held = lock(folder)
  }
  await hearNotices(address, makesRoom)
  return held
}

function lock(folder: string): DatabaseSync | null {
  const database = new DatabaseSync(path.join(folder, 'instance.lock'))
  try {
    database.exec('PRAGMA journal_mode = MEMORY; BEGIN EXCLUSIVE')
    return database
  } catch (error) {
    database.close()
    if ((error as { errcode?: number }).errcode === SQLITE_BUSY) return null
    throw error
  }
}

function noticeAddress(folder: string): string {
  if (process.platform === 'win32') {
    const hash = createHash('sha256').update(folder).digest('hex').slice(0, 16)
    return `\\\\.\\pipe\\tolvanemail-${hash}`
  }
  // An address holds some 100 characters, the name of a folder can be longer.
  const short = process.platform === 'linux' ? `/proc/self/fd/${openSync(folder, 'r')}` : folder
  return path.join(short, 'instance.sock')
}

/** Also keeps the process alive when no window is open. */
async function hearNotices(address: string, makesRoom: () => boolean): Promise<void> {
  if (process.platform !== 'win32') rmSync(address, { force: true }) // left by a killed process
  const server = net.createServer((notice) => {
    notice
      .on('error', () => {})
      .resume()
      .end(makesRoom() ? MAKES_ROOM : '')
  })
  const { promise, resolve } = Promise.withResolvers<void>()
  server.on('error', () => resolve()) // only the notices are lost, the lock holds
  server.listen(address, resolve)
  await promise
}

/** Gives its answer, or null when nobody hears. One that was stopped in its terminal never answers. */
async function tellFirst(address: string): Promise<string | null> {
  const notice = net.connect(address)
  notice.setTimeout(PATIENCE_MS, () => notice.destroy())
  notice.end()
  return await text(notice).catch(() => null)
}
