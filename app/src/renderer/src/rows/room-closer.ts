import { poll } from '../hooks/use-polling.ts'
import type { rowKeeper } from './row-keeper.ts'

/** Who has neither moved the pointer nor pressed for that long is not about to hit something. */
const CALM_MS = 700
/** Of the room, with each frame: it closes within a fifth of a second, and softly. */
const PART = 0.2

/**
 * Empty room above the rows looks like a fault. It closes as soon as nobody can be aiming at a row: while the pointer rests
 * elsewhere.
 */
export function roomCloser({ isAimedAt, narrow }: Pick<ReturnType<typeof rowKeeper>, 'isAimedAt' | 'narrow'>) {
  let isCalm = true
  const disturb = () => {
    isCalm = false
  }
  const close = () => {
    const isStill = window.matchMedia('(prefers-reduced-motion: reduce)').matches
    if (narrow(isStill ? 1 : PART)) requestAnimationFrame(() => isCalm && close())
  }
  const stop = poll(CALM_MS, () => {
    if (isCalm && !isAimedAt()) close()
    isCalm = true
  })
  addEventListener('pointermove', disturb, { passive: true })
  addEventListener('pointerdown', disturb, { passive: true })
  const end = () => {
    disturb() // ends a movement that is under way
    stop()
    removeEventListener('pointermove', disturb)
    removeEventListener('pointerdown', disturb)
  }
  return { close, end }
}
