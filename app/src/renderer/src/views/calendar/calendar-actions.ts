import { useState } from 'react'
import type { CalendarEntryView } from '#shared/views/calendar.ts'
import type { LocalDay } from '#shared/views/values.ts'
import type { MenuAnchor } from '../../components/context-menu/menu-anchor.ts'
import { useLatest } from '../../hooks/use-latest.ts'

/** What cards and days ask of the screen. */
export interface CalendarActions {
  readonly open: (entry: CalendarEntryView) => void
  readonly openMenu: (entry: CalendarEntryView, at: MenuAnchor) => void
  /** The entry waits for its day from now on. */
  readonly plan: (entry: CalendarEntryView) => void
  readonly drag: (entry: CalendarEntryView) => void
  readonly endDrag: () => void
  readonly drop: (day: LocalDay) => void
  readonly choose: (day: LocalDay) => void
}

/** One object for as long as the screen is there, or hundreds of cards would be drawn anew each time. */
export function useSteadyActions(actions: CalendarActions): CalendarActions {
  const latest = useLatest(actions)
  const [steady] = useState<CalendarActions>(() => ({
    open: (entry) => latest.current?.open(entry),
    openMenu: (entry, at) => latest.current?.openMenu(entry, at),
    plan: (entry) => latest.current?.plan(entry),
    drag: (entry) => latest.current?.drag(entry),
    endDrag: () => latest.current?.endDrag(),
    drop: (day) => latest.current?.drop(day),
    choose: (day) => latest.current?.choose(day),
  }))
  return steady
}
