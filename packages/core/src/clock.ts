/** Where the time comes from, for all that waits for an hour or a delay. Tests hand in one that they set themselves. */
export interface Clock {
  now(): Date
  /** Runs the action once, after the delay, and gives the function that calls it off. It keeps no process alive. */
  after(delayMs: number, action: () => void): () => void
}

/** Some 24 days. Timers that are set to more go off at once. */
const LONGEST_DELAY_MS = 2 ** 31 - 1

export const systemClock: Clock = {
  now: () => new Date(),
  after(delayMs, action) {
    const timer = setTimeout(action, Math.min(delayMs, LONGEST_DELAY_MS)).unref()
    return () => clearTimeout(timer)
  },
}
