import { rmSync } from 'node:fs'
import { mkdtemp, readdir, rm, stat } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

const PREFIX = 'tolvane-cli-'
/** No run takes as long. */
const LEFT_BEHIND_AFTER_MS = 10 * 60_000

/** Gives `work` a new folder of its own, which is gone with all its content when the work has ended. */
export async function withScratchFolder<Result>(work: (folder: string) => Promise<Result>): Promise<Result> {
  tidied ??= removeLeftBehind()
  await tidied
  const folder = await mkdtemp(join(tmpdir(), PREFIX))
  folders.add(folder)
  try {
    return await work(folder)
  } finally {
    await removed(folder)
  }
}

let tidied: Promise<unknown> | undefined

/** A process that was killed could remove nothing, and a model's answer tells of somebody's mail. */
async function removeLeftBehind(): Promise<void> {
  const names = await readdir(tmpdir()).catch(() => [])
  const folders = names.filter((name) => name.startsWith(PREFIX)).map((name) => join(tmpdir(), name))
  const removals = folders.map(async (folder) => {
    const { mtimeMs } = await stat(folder)
    if (mtimeMs < Date.now() - LEFT_BEHIND_AFTER_MS) await rm(folder, { recursive: true })
  })
  await Promise.allSettled(removals) // one may be another user's
}

/** A child that was stopped may still write for the two seconds it is given, so one try is not enough. */
async function removed(folder: string): Promise<void> {
  try {
    await rm(folder, { recursive: true, force: true, maxRetries: 7, retryDelay: 100 })
    folders.delete(folder)
  } catch {
    // Tried once more when the application ends.
  }
}

const folders = new Set<string>()
process.on('exit', () => {
  for (const folder of folders) {
    try {
      rmSync(folder, { recursive: true, force: true, maxRetries: 3 })
    } catch {
      // It is left to the system, like everything in its temporary folder.
    }
  }
})
