import { EmptyState } from '../../components/EmptyState.tsx'
import type { CalendarLists } from './calendar-entries.ts'
import type { CalendarWindow } from './calendar-model.ts'
import { CalendarGrid, type CalendarGridProps } from './grid/CalendarGrid.tsx'
import { PlanningRail } from './PlanningRail.tsx'
import './CalendarDays.css'

export interface CalendarDaysProps extends CalendarLists, Omit<CalendarGridProps, 'days' | 'entries' | 'total'> {
  readonly days: CalendarWindow
}

/** The days that are shown, and beside them what could be planned for one of them. */
export function CalendarDays({ days, entries, overdue, unscheduled, ...shared }: CalendarDaysProps) {
  return (
    <div className="calendar-days">
      {entries.entries.length === 0 && (
        <EmptyState
          title="Nothing matches these filters"
          detail="Add a task, turn a filter back on, or plan an undated item from the tray."
        />
      )}
      <CalendarGrid {...shared} {...entries} days={days.days} />
      <PlanningRail {...shared} overdue={overdue} unscheduled={unscheduled} />
    </div>
  )
}
