import { msSince, threadTime } from '@tolvane/testkit/thread-time.ts'

/** What the thread does between two turns of others, in its own processor time: the machine may have other work. */
export class Turns {
  totalMs = 0
  longestMs = 0
  #before = threadTime()
  #next = setImmediate(() => this.#measure())

  end(): void {
    clearImmediate(this.#next)
  }

  #measure(): void {
    const ms = msSince(this.#before)
    this.#before = threadTime()
    this.totalMs += ms
    this.longestMs = Math.max(this.longestMs, ms)
    this.#next = setImmediate(() => this.#measure())
  }
}
