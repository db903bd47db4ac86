/*
 * Makes a download's figures fit to show.
 */
import type { UpdateState } from '#shared/views/updates.ts'

type Downloading = Extract<UpdateState, { phase: 'downloading' }>

/**
 * 140 gives 100, -5 gives 0, and NaN or an infinity gives 0.
 */
export function updatePercent(value: number): number {
  return Number.isFinite(value) ? Math.min(Math.max(value, 0), 100) : 0
}

/** Nothing has arrived yet. */
export function isPreparingDownload({ percent, transferred = 0 }: Downloading): boolean {
  // Bytes count even while the percentage is 0 or unusable.
  return updatePercent(percent) === 0 && transferred === 0
}
