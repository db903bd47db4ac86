/*
 * Draws a run of days as a grid under a row of weekday names, and hands each cell just the entries
 * that fall on its day. The entries are grouped by day first, so a cell finds its own by key.
 * Which day is expanded is held here and not in the cells, so there is at most one at a time. A
 * line at the bottom tells how many matching items the list leaves out.
 */
import { useLayoutEffect, useMemo, useRef, useState } from 'react'
import type { LocalDay } from '#shared/views/values.ts'
import { Button } from '../../../components/Button.tsx'
import type { Navigate } from '../../../window/view-ids.ts'
import type { CalendarActions } from '../calendar-actions.ts'
import type { EntryList } from '../calendar-entries.ts'
import { type CalendarMode, entriesOn, weekdayLabel } from '../calendar-model.ts'
import type { Planned } from '../state/use-planner.ts'
import type { Travel } from '../state/use-travel.ts'
import { DayCell } from './DayCell.tsx'
import './CalendarGrid.css'

export interface CalendarGridProps extends EntryList {
  readonly days: readonly LocalDay[]
  readonly today: LocalDay
  readonly mode: CalendarMode
  readonly travel: Travel
  readonly planned: Planned | null
  readonly on: CalendarActions
  readonly onNavigate: Navigate<'tasks' | 'triage'>
}

/** The days of a month or a week, Sunday first. */
export function CalendarGrid(props: CalendarGridProps) {
  const { days, entries, total, today, mode, travel, planned, on, onNavigate } = props
  const [expandedDay, setExpandedDay] = useState<LocalDay | null>(null)
  // Keeping the map also keeps the arrays in it, so a memoised DayCell whose other props are
  // unchanged is not drawn again.
  const entriesOf = useMemo(() => new Map(days.map((day) => [day, entriesOn(entries, day)])), [days, entries])
  const grid = useRef<HTMLElement>(null)
  useLayoutEffect(() => showToday(grid.current), [])
  // Made once and kept, so the cells get the same function on every render. The updater supplies
  // the expanded day: a second press on it gives null, a press on another day replaces it.
  const [toggle] = useState(() => (day: LocalDay) => setExpandedDay((last) => (last === day ? null : day)))
  return (
    <section
      ref={grid}
      className="calendar-grid"
      aria-label={`${mode === 'month' ? 'Month' : 'Week'} calendar`}
      data-mode={mode}
      data-direction={travel.direction}
    >
      <div className="calendar-grid__weekdays" aria-hidden="true">
        {days.slice(0, 7).map((day) => (
          <span key={day}>{weekdayLabel(day, mode === 'week')}</span>
        ))}
      </div>
      <div className="calendar-grid__days">
        {days.map((day) => (
          <DayCell
            key={day}
            {...{ day, today, mode, planned, on }}
            anchor={travel.anchor}
            entries={entriesOf.get(day) ?? []}
            isExpanded={day === expandedDay}
            onToggle={toggle}
          />
        ))}
      </div>
      {total > entries.length && (
        <div className="calendar-grid__more">
          <p role="status">{`${total - entries.length} more matching items are not loaded.`}</p>
          <Button onClick={() => onNavigate('tasks')}>Open Tasks</Button>
          <Button onClick={() => onNavigate('triage')}>Open Triage</Button>
        </div>
      )}
    </section>
  )
}

/** In a narrow window the days scroll sideways, and today may stand at their end. */
function showToday(grid: HTMLElement | null): void {
  const today = grid?.querySelector('[data-today=true]')
  // Lines up the right edges: if today ends at 900 and the grid at 600, it scrolls 300 further.
  if (grid && today) grid.scrollLeft += today.getBoundingClientRect().right - grid.getBoundingClientRect().right
}
