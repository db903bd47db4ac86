import type { Clock } from '@tolvane/core/clock.ts'

interface Timer {
  readonly dueMs: number
  readonly action: () => void
}

/** Time passes as soon as somebody waits for it, so that nobody really does. */
export class HurriedClock implements Clock {
  /** How long each wait was to be, in the order in which they began. */
  readonly waits: number[] = []
  #nowMs: number
  readonly #timers = new Set<Timer>()

  constructor(now: Date | string = '2026-03-02T09:00:00Z') {
    this.#nowMs = new Date(now).getTime()
  }

  now(): Date {
    return new Date(this.#nowMs)
  }

  after(delayMs: number, action: () => void): () => void {
    const timer = { dueMs: this.#nowMs + delayMs, action }
    this.waits.push(delayMs)
    this.#timers.add(timer)
    setImmediate(() => this.#passToNext())
    return () => this.#timers.delete(timer)
  }

  #passToNext(): void {
    const [next] = [...this.#timers].sort((a, b) => a.dueMs - b.dueMs)
    if (!next) return
    this.#timers.delete(next)
    this.#nowMs = Math.max(this.#nowMs, next.dueMs)
    next.action()
  }
}
