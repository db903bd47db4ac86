import type { CalendarEntryView } from '#shared/views/calendar.ts'
import type { LocalDay } from '#shared/views/values.ts'
import type { MenuAnchor } from '../../components/context-menu/menu-anchor.ts'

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
