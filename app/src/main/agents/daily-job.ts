import type { Clock } from '@tolvane/core/clock.ts'
import { addDays, localDay, startOfDay } from '@tolvane/core/days.ts'

export interface DailyJobOptions {
  /** On this machine's clock. */
  readonly hour: number
  readonly minute: number
  /** While it says no, the run waits. Gets the time that the run is meant for. */
  readonly isReady?: (dueAt: Date) => boolean
  /** Gets the time that it was meant for: on a machine that slept, that may be the day before. */
  readonly run: (dueAt: Date) => Promise<void>
  readonly onError: (error: unknown) => void
  readonly clock: Clock
}

/** Timers stand still while the machine sleeps, and fire early when its clock is corrected. So the clock is looked at. */
export const LOOK_EVERY_MS = 60_000

/**
 * Does something once a day at a fixed time of the wall clock, wherever the machine has travelled. One that slept through
 * the time does it on waking; one that was off leaves it out.
 */
export class DailyJob {
  readonly #options: DailyJobOptions
  /** The day of the next run. Its moment depends on the time zone by then. */
  #nextDay: string | null = null
  #cancelLook: (() => void) | null = null

  constructor(options: DailyJobOptions) {
    this.#options = options
  }

  get nextRunAt(): Date | null {
    const { hour, minute } = this.#options
    return this.#nextDay === null ? null : timeOn(this.#nextDay, hour, minute)
  }

  start(): void {
    const { clock, hour, minute } = this.#options
    this.#wait(localDay(nextOccurrence(clock.now(), hour, minute)))
  }

  /** A run under way goes to its end. */
  stop(): void {
    this.#cancelLook?.()
    this.#cancelLook = null
    this.#nextDay = null
  }

  #wait(day: string): void {
    const { clock, hour, minute, isReady = () => true } = this.#options
    this.stop()
    this.#nextDay = day
    const leftMs = timeOn(day, hour, minute).getTime() - clock.now().getTime()
    this.#cancelLook = clock.after(leftMs > 0 ? Math.min(leftMs, LOOK_EVERY_MS) : LOOK_EVERY_MS, () => {
      followTimeZone()
      const dueAt = timeOn(day, hour, minute)
      if (clock.now() >= dueAt && isReady(dueAt)) void this.#run(day, dueAt)
      else this.#wait(day)
    })
  }

  async #run(day: string, dueAt: Date): Promise<void> {
    const { clock, hour, minute, run, onError } = this.#options
    await run(dueAt).catch(onError)
    if (this.#nextDay !== day) return // it was stopped or started anew meanwhile
    // Westwards the same time of the same day comes once more.
    const following = [addDays(day, 1), localDay(nextOccurrence(clock.now(), hour, minute))]
    this.#wait(following.sort()[1])
  }
}

/** The process learns the machine's time zone when it starts, and anew only when its variable is touched. */
function followTimeZone(): void {
  if (process.env.TZ === undefined) delete process.env.TZ
}

/** The first time after `from` at which the clock on the wall shows that hour and minute. */
export function nextOccurrence(from: Date, hour: number, minute: number): Date {
  const today = localDay(from)
  const next = timeOn(today, hour, minute)
  return next > from ? next : timeOn(addDays(today, 1), hour, minute)
}

function timeOn(day: string, hour: number, minute: number): Date {
  const time = startOfDay(day)
  time.setHours(hour, minute)
  return time
}
