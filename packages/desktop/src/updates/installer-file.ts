import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { pipeline } from 'node:stream/promises'
import type { DownloadOptions, DownloadProgress } from '../desktop.ts'
import type { Offer } from './update-feed.ts'

const TELL_MS = 500

/** Fails unless the answer is the very file that was offered. */
export async function writeInstaller(
  installer: string,
  { body }: Response,
  { size, sha512 }: Offer,
  { signal, onProgress }: DownloadOptions,
): Promise<void> {
  const tell = progressTeller(size, onProgress)
  const hash = createHash('sha512')
  let transferred = 0
  const chunks = async function* () {
    for await (const chunk of body ?? []) {
      transferred += chunk.length
      if (transferred > size) return // it may never end
      hash.update(chunk)
      tell(transferred)
      yield chunk
    }
  }
  await writeFile(installer, chunks(), { mode: 0o600, flush: true, signal })
  if (transferred !== size || hash.digest('hex') !== sha512) {
    throw new Error('The download is not what the publisher has signed, so it was deleted.')
  }
}

/** Whether it is still the file that was offered. */
export async function isUnchanged(installer: string, { sha512 }: Offer): Promise<boolean> {
  const hash = createHash('sha512')
  try {
    await pipeline(createReadStream(installer), hash)
    return hash.digest('hex') === sha512
  } catch {
    return false // it is gone
  }
}

/** Tells now and then how far it is, and how fast it went since the last time. */
function progressTeller(total: number, onProgress: (progress: DownloadProgress) => void) {
  let last = { transferred: 0, atMs: performance.now() }
  return (transferred: number) => {
    const atMs = performance.now()
    if (atMs - last.atMs < TELL_MS && transferred < total) return
    const bytesPerSecond = ((transferred - last.transferred) * 1000) / (atMs - last.atMs)
    last = { transferred, atMs }
    onProgress({ percent: (transferred * 100) / total, transferred, total, bytesPerSecond })
  }
}
