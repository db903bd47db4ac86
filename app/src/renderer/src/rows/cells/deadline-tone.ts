import { deadlineEnd } from '../../components/deadline.ts'

/** Names tones of `Pill`: it is over, it ends today, or there is no hurry. */
export type DeadlineTone = 'decision' | 'waiting' | 'default'

/** The one rule for the colour of a deadline, on every screen. */
export function deadlineTone(at: string | null | undefined, now: Date = new Date()): DeadlineTone {
  const end = deadlineEnd(at)
  if (!end) return 'default'
  if (end < now) return 'decision' // first: this morning's deadline is over, not today's
  return end.toDateString() === now.toDateString() ? 'waiting' : 'default'
}
