import { lstatSync, readlinkSync } from 'node:fs'
import path from 'node:path'
import { setTimeout } from 'node:timers/promises'

/** The process that draws the windows and keeps its data in that folder, or null when none does. */
export function engineProcess(sessionData: string): number | null {
  const lock = path.join(sessionData, 'SingletonLock') // a link to "host-1234"
  if (!lstatSync(lock, { throwIfNoEntry: false })) return null
  return Number(readlinkSync(lock).split('-').at(-1))
}

/** The engine outlives its last window by a moment. Until its end it writes, so its folder can't be removed before. */
export async function processEnded(processId: number): Promise<void> {
  while (isRunning(processId)) await setTimeout(20)
}

function isRunning(processId: number): boolean {
  try {
    return process.kill(processId, 0)
  } catch {
    return false
  }
}
