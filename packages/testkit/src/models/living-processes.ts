import { readFileSync } from 'node:fs'

/** Those of the processes that still run. */
export function livingProcesses(pids: readonly number[]): number[] {
  return pids.filter((pid) => answersSignals(pid) && !isZombie(pid))
}

function answersSignals(pid: number): boolean {
  try {
    return process.kill(pid, 0)
  } catch {
    return false
  }
}

/** One that has ended, but whose end nobody has taken note of: in a container that may stay so. */
function isZombie(pid: number): boolean {
  try {
    return /\) Z/.test(readFileSync(`/proc/${pid}/stat`, 'utf8'))
  } catch {
    return false
  }
}
