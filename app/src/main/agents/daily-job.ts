import type { Clock } from '@tolvane/core/clock.ts'

export interface DailyJobOptions {
  /** On this machine's clock. */
  readonly hour: number
  readonly minute: number
  /** While it says no, the run waits. */
  readonly isReady?: () => boolean
  /** Gets the time that it was meant for: on a machine that slept, that may be the day before. */
  readonly run: (dueAt: Date) => Promise<void>
  readonly onError: (error: unknown) => void
  readonly clock: Clock
}

/** Timers stand still while the machine sleeps, and fire early when its clock is corrected. So the clock is looked at. */
const LOOK_EVERY_MS = 60_000

/**
 * Does something once a day at a fixed time of the wall clock. A machine that slept through the time does it on waking;
 * one that was off leaves it out.
 */
export class DailyJob {
  readonly #options: DailyJobOptions
  #nextRunAt: Date | null = null
  #cancelLook: (() => void) | null = null

  constructor(options: DailyJobOptions) {
    this.#options = options
  }

  get nextRunAt(): Date | null {
    return this.#nextRunAt
  }

  start(): void {
    const { clock, hour, minute } = this.#options
    this.stop()
    this.#nextRunAt = nextOccurrence(clock.now(), hour, minute)
    this.#wait(this.#nextRunAt)
  }

  /** A run under way goes to its end. */
  stop(): void {
    this.#cancelLook?.()
    this.#cancelLook = null
    this.#nextRunAt = null
  }

  #wait(until: Date): void {
    const { clock, isReady = () => true } = this.#options
    const leftMs = until.getTime() - clock.now().getTime()
    const lookAfterMs = leftMs > 0 ? Math.min(leftMs, LOOK_EVERY_MS) : LOOK_EVERY_MS
    this.#cancelLook = clock.after(lookAfterMs, () => {
      if (clock.now() >= until && isReady()) void this.#run(until)
      else this.#wait(until)
    })
  }

  async #run(armedFor: Date): Promise<void> {
    const { run, onError } = this.#options
    await run(armedFor).catch(onError)
    if (this.#nextRunAt === armedFor) this.start() // else it was stopped or started anew meanwhile
  }
}

/** The first time after `from` at which the clock on the wall shows that hour and minute. */
export function nextOccurrence(from: Date, hour: number, minute: number): Date {
  const on = (day: number) => new Date(from.getFullYear(), from.getMonth(), day, hour, minute)
  const today = on(from.getDate())
  return today > from ? today : on(from.getDate() + 1)
}
