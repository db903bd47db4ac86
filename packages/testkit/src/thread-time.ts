/** How long the work keeps this thread busy. That is its own processor time: what else the machine does is no part of it. */
export function threadMs(work: () => void): number {
  const before = process.threadCpuUsage()
  work()
  return msSince(before)
}

/** Gives at each call the longest time, since this one, in which the thread left nobody else a turn. */
export function watchTurns(): () => number {
  let longestMs = 0
  let before = process.threadCpuUsage()
  const endTurn = () => {
    longestMs = Math.max(longestMs, msSince(before))
    before = process.threadCpuUsage()
    return longestMs
  }
  setInterval(endTurn, 5).unref()
  return endTurn
}

function msSince(before: NodeJS.CpuUsage): number {
  const { user, system } = process.threadCpuUsage(before)
  return (user + system) / 1000
}
