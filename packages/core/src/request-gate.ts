import { AsyncLocalStorage } from 'node:async_hooks'
import { type Clock, systemClock } from './clock.ts'

export interface GateLimits {
  /** How many requests may be under way. */
  readonly atOnce: number
  /** What requests may cost together in any minute, for a provider that counts it. */
  readonly unitsAMinute?: number
  /** How many units what the user waits for may take in advance. The background then waits until they have come in. */
  readonly unitsInAdvance?: number
  readonly clock?: Clock
}

/** Nobody looks at a screen that doesn't answer for longer than this. */
const USER_PATIENCE_MS = 60_000

const background = new AsyncLocalStorage<true>()

/** Requests made within this work let all others go first, and wait as long as the provider wants. */
export function inBackground<Result>(work: () => Result): Result {
  return background.run(true, work)
}

export function isInBackground(): boolean {
  return background.getStore() === true
}

interface Waiting {
  readonly cost: number
  readonly enter: () => void
  readonly turnAway: (reason: Error) => void
}

/**
 * All requests to one mailbox pass here, so that together they stay within what the provider allows. What the user waits
 * for goes first. Once the provider has refused a request for its rate, nobody passes before the time that it named.
 */
export class RequestGate {
  readonly #limits: GateLimits
  readonly #clock: Clock
  readonly #forUser: Waiting[] = []
  readonly #inBackground: Waiting[] = []
  /** Part of a minute's units can be had at once, the others come in with the time. Both are never more than a minute's. */
  readonly #burst: number
  readonly #unitsAMs: number
  #units: number
  #countedAt: number
  #underWay = 0
  #closed: { readonly until: number; readonly reason: Error } | null = null
  #cancelWaking: (() => void) | null = null

  constructor(limits: GateLimits) {
    const { unitsAMinute = Number.POSITIVE_INFINITY, clock = systemClock } = limits
    this.#limits = limits
    this.#clock = clock
    this.#burst = unitsAMinute / 6
    this.#unitsAMs = ((unitsAMinute / 6) * 5) / 60_000
    this.#units = this.#burst
    this.#countedAt = clock.now().getTime()
  }

  async pass<Result>(cost: number, request: () => Promise<Result>): Promise<Result> {
    await this.#turn(cost)
    try {
      return await request()
    } finally {
      this.#underWay--
      this.#letIn()
    }
  }

  /** Whoever can't wait that long gets the reason. */
  closeFor(waitMs: number, reason: Error): void {
    const until = Math.max(this.#clock.now().getTime() + waitMs, this.#closed?.until ?? 0)
    this.#closed = { until, reason }
    if (waitMs > USER_PATIENCE_MS) for (const waiting of this.#forUser.splice(0)) waiting.turnAway(reason)
    this.#letIn()
  }

  #turn(cost: number): Promise<void> {
    const isForUser = !isInBackground()
    return new Promise((enter, turnAway) => {
      if (isForUser && this.#closed && this.#closed.until - this.#clock.now().getTime() > USER_PATIENCE_MS) {
        return turnAway(this.#closed.reason)
      }
      const queue = isForUser ? this.#forUser : this.#inBackground
      queue.push({ cost: Math.min(cost, this.#burst), enter, turnAway })
      this.#letIn()
    })
  }

  #letIn(): void {
    this.#cancelWaking?.()
    this.#cancelWaking = null
    while (this.#underWay < this.#limits.atOnce) {
      const queue = this.#forUser.length > 0 ? this.#forUser : this.#inBackground
      if (!queue[0]) return
      const inAdvance = queue === this.#forUser ? (this.#limits.unitsInAdvance ?? 0) : 0
      const waitMs = this.#waitFor(queue[0].cost - inAdvance)
      if (waitMs > 0) {
        this.#cancelWaking = this.#clock.after(waitMs, () => this.#letIn())
        return
      }
      const { cost, enter } = queue.shift() as Waiting
      this.#units -= cost
      this.#underWay++
      enter()
    }
  }

  #waitFor(cost: number): number {
    const now = this.#clock.now().getTime()
    if (this.#closed && this.#closed.until > now) return this.#closed.until - now
    this.#closed = null
    if (this.#burst === Number.POSITIVE_INFINITY) return 0
    // A clock that was set back gives nothing, and takes nothing away.
    this.#units = Math.min(this.#burst, this.#units + Math.max(0, now - this.#countedAt) * this.#unitsAMs)
    this.#countedAt = now
    return Math.ceil(Math.max(0, cost - this.#units) / this.#unitsAMs)
  }
}
