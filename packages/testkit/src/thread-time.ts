/** How long the work keeps this thread busy. That is its own processor time: what else the machine does is no part of it. */
export function threadMs(work: () => void): number {
  const before = threadTime()
  work()
  return msSince(before)
}

/** Gives at each call the longest time, since this one, in which the thread left nobody else a turn. */
export function watchTurns(): () => number {
  let longestMs = 0
  let before = threadTime()
  const endTurn = () => {
    longestMs = Math.max(longestMs, msSince(before))
    before = threadTime()
    return longestMs
  }
  setInterval(endTurn, 5).unref()
  return endTurn
}

export function msSince(before: NodeJS.CpuUsage): number {
  const { user, system } = threadTime(before)
  return (user + system) / 1000
}

/** The system brings it up to date only when the thread pauses, or else some milliseconds later. */
export function threadTime(since?: NodeJS.CpuUsage): NodeJS.CpuUsage {
  Atomics.wait(PAUSE, 0, 0, 0.01)
  return process.threadCpuUsage(since)
}

const PAUSE = new Int32Array(new SharedArrayBuffer(4))
