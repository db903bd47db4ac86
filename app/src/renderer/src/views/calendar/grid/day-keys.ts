import type { KeyboardEvent } from 'react'

const STEPS: Readonly<Record<string, number>> = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -7, ArrowDown: 7 }

/**
 * The arrows lead from day to day while an entry waits for its own: with Tab, next week is thirty presses away from the tray.
 * Whoever comes from outside the days begins today.
 */
export function goToDay(event: KeyboardEvent<HTMLElement>): void {
  const step = STEPS[event.key]
  if (step === undefined || event.altKey || event.ctrlKey || event.metaKey) return
  event.preventDefault() // else the page would scroll
  const days = [...event.currentTarget.querySelectorAll<HTMLElement>('.calendar-day')]
  const from = days.findIndex((day) => day.contains(event.target as Node))
  const today = days.findIndex(({ dataset }) => dataset.today === 'true')
  const next = days[from < 0 ? Math.max(0, today) : from + step]
  next?.querySelector<HTMLElement>('.calendar-day__add')?.focus()
}
