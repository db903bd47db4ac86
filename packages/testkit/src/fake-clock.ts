import { setImmediate } from 'node:timers/promises'
import type { Clock } from '@tolvane/core/clock.ts'

interface Timer {
  readonly dueMs: number
  readonly action: () => void
}

/** Stands still until a test moves it. */
export class FakeClock implements Clock {
  /** What the clock showed when no time had passed yet. */
  #startMs: number
  #passedMs = 0
  readonly #timers = new Set<Timer>()

  constructor(now: Date | string = '2026-03-02T09:00:00Z') {
    this.#startMs = new Date(now).getTime()
  }

  now(): Date {
    return new Date(this.#startMs + this.#passedMs)
  }

  after(delayMs: number, action: () => void): () => void {
    const timer = { dueMs: this.#passedMs + Math.max(0, delayMs), action }
    this.#timers.add(timer)
    return () => this.#timers.delete(timer)
  }

  /**
   * Time passes. What falls due runs at its own moment, and what it began can go on before the next is due. `settled` waits
   * for what takes real time, such as a request.
   */
  async advance(ms: number, settled = async () => {}): Promise<void> {
    const endMs = this.#passedMs + ms
    for (let timer = this.#nextUntil(endMs); timer; timer = this.#nextUntil(endMs)) {
      this.#timers.delete(timer)
      this.#passedMs = timer.dueMs
      timer.action()
      await setImmediate()
      await settled()
    }
    this.#passedMs = endMs
  }

  /** Somebody sets the machine's clock: no time passes, so timers wait as long as before. */
  set(now: Date | string): void {
    this.#startMs = new Date(now).getTime() - this.#passedMs
  }

  #nextUntil(endMs: number): Timer | undefined {
    const due = [...this.#timers].filter((timer) => timer.dueMs <= endMs)
    return due.sort((a, b) => a.dueMs - b.dueMs)[0]
  }
}
