import type { DownloadProgress } from '@tolvane/desktop/desktop.ts'

/** A download that has not moved for so long is said to stand still. It goes on all the same. */
export const UPDATE_STALL_MS = 30_000

const LEAST_SAMPLES = 3
const LEAST_WINDOW_MS = 3000

/** What has been measured. All but the percent may be missing. */
export type Measured = Pick<DownloadProgress, 'percent'> & Partial<DownloadProgress>

/**
 * Estimates from what the download reports how long it still takes. A report that only repeats the last numbers is no
 * progress. All times are in milliseconds.
 */
export class UpdateProgress {
  /** Of the time that the estimate rests on. */
  #startedAt: number
  #advancedAt: number
  #transferred = 0
  #percent = 0
  /** In bytes per second, smoothed. 0 while there is none. */
  #rate = 0
  #samples = 0

  constructor(startedAt: number) {
    this.#startedAt = startedAt
    this.#advancedAt = startedAt
  }

  /** Gives the whole seconds that are left, once there is something to tell them by. */
  record(
    { percent, transferred = this.#transferred, total, bytesPerSecond }: Measured,
    now: number,
  ): number | undefined {
    const hasMoved = transferred > this.#transferred || percent > this.#percent
    const hasRestarted = transferred < this.#transferred || percent < this.#percent
    if (hasRestarted || this.stalled(now)) {
      this.#rate = 0
      this.#samples = 0
      this.#startedAt = now
    }
    if (hasMoved || hasRestarted) {
      this.#advancedAt = now
      if (bytesPerSecond) this.#sample(bytesPerSecond)
    }
    this.#transferred = transferred
    this.#percent = percent

    const isTooEarly = this.#samples < LEAST_SAMPLES || now - this.#startedAt < LEAST_WINDOW_MS
    if (isTooEarly || !total || percent >= 100) return undefined
    return Math.max(1, Math.ceil((total - transferred) / this.#rate))
  }

  stalled(now: number): boolean {
    return now - this.#advancedAt >= UPDATE_STALL_MS
  }

  #sample(rate: number): void {
    this.#rate = this.#samples === 0 ? rate : 0.75 * this.#rate + 0.25 * rate
    this.#samples++
  }
}
