import { rmSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** Gives `work` a new folder of its own, which is gone with all its content when the work has ended. */
export async function withScratchFolder<Result>(work: (folder: string) => Promise<Result>): Promise<Result> {
  const folder = await mkdtemp(join(tmpdir(), 'tolvane-cli-'))
  folders.add(folder)
  try {
    return await work(folder)
  } finally {
    await removed(folder)
  }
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
