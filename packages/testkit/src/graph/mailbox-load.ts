import type { Clock } from '@tolvane/core/clock.ts'

const AT_ONCE = 4
const IN_TEN_MINUTES = 10_000
const TEN_MINUTES_MS = 600_000

/** Counts the requests to one mailbox, which bears only so many. */
export class MailboxLoad {
  /** How often somebody was turned away. */
  refusals = 0
  readonly #clock: Clock
  #underWay = 0
  #latest: number[] = []

  constructor(clock: Clock) {
    this.#clock = clock
  }

  /** How many seconds to stay away, or 0 if the request may go on. */
  begin(): number {
    this.#underWay++
    const now = this.#clock.now().getTime()
    if (this.#latest.length >= IN_TEN_MINUTES) this.#latest = this.#latest.filter((at) => at > now - TEN_MINUTES_MS)
    const [oldest = now] = this.#latest
    const isFull = this.#latest.length >= IN_TEN_MINUTES
    if (!isFull && this.#underWay <= AT_ONCE) {
      this.#latest.push(now)
      return 0
    }
    this.refusals++
    return isFull ? Math.ceil((oldest + TEN_MINUTES_MS - now) / 1000) + 1 : 1
  }

  end(): void {
    this.#underWay--
  }
}
