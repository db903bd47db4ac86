/** Where the time comes from, for all that waits for an hour or a delay. Tests hand in one that they set themselves. */
export interface Clock {
  now(): Date
  /** Runs the action once, after the delay, and gives the function that calls it off. It keeps no process alive. */
  after(delayMs: number, action: () => void): () => void
}

export const systemClock: Clock = {
  now: () => new Date(),
  after(delayMs, action) {
    const timer = setTimeout(action, delayMs).unref()
    return () => clearTimeout(timer)
  },
}
