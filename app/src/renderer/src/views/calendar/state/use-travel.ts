import { useState } from 'react'
import type { LocalDay } from '#shared/views/values.ts'
import { type CalendarMode, shiftCalendarAnchor } from '../calendar-model.ts'

export interface Travel {
  /** A day of the month or week that is shown. */
  readonly anchor: LocalDay
  /** Where the user went last; 0 for neither back nor forth. */
  readonly direction: 1 | 0 | -1
  /** Counts where the user has been. */
  readonly visit: number
  readonly step: (direction: 1 | -1) => void
  readonly toToday: () => void
  /** For another view of the same anchor. */
  readonly turn: () => void
}

/** Whoever has gone nowhere sees today, also after midnight. */
export function useTravel(mode: CalendarMode, today: LocalDay): Travel {
  const [place, setPlace] = useState({ anchor: null as LocalDay | null, direction: 0 as Travel['direction'], visit: 0 })
  return {
    ...place,
    anchor: place.anchor ?? today,
    step: (direction) =>
      setPlace(({ anchor, visit }) => {
        return { anchor: shiftCalendarAnchor(anchor ?? today, mode, direction), direction, visit: visit + 1 }
      }),
    toToday: () => setPlace(({ visit }) => ({ anchor: null, direction: 0, visit: visit + 1 })),
    turn: () => setPlace(({ anchor, visit }) => ({ anchor, direction: 0, visit: visit + 1 })),
  }
}
