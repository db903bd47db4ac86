/** How much of the time from `from` to `to` is over, from 0 to 1. Null where there is no such time. */
export function drainedFraction(from: string | undefined, to: string, now: Date): number | null {
  if (!from) return null
  const [start, end] = [Date.parse(from), Date.parse(to)]
  if (!(end > start)) return null // neither for what can't be read
  return Math.min(1, Math.max(0, (now.getTime() - start) / (end - start)))
}
