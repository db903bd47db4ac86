import { useDeferredValue } from 'react'
import type { LocalDay } from '#shared/views/values.ts'
import { QuietButton } from '../../components/QuietButton.tsx'
import type { Navigate } from '../../window/view-ids.ts'
import type { CalendarActions } from './calendar-actions.ts'
import { type EntryList, isOverdue } from './calendar-entries.ts'
import { EntryCard } from './grid/EntryCard.tsx'
import type { Planned } from './state/use-planner.ts'
import './PlanningRail.css'

interface CardsProps {
  readonly today: LocalDay
  readonly planned: Planned | null
  readonly on: CalendarActions
}

export interface PlanningRailProps extends CardsProps {
  readonly overdue: EntryList
  readonly unscheduled: EntryList
  readonly onNavigate: Navigate<'tasks' | 'triage'>
}

/** Cards that fit into a list's height. */
const IN_SIGHT = 8

/** What has no day on screen, to be given one. */
export function PlanningRail({ overdue, unscheduled, onNavigate, ...cards }: PlanningRailProps) {
  const hasMail = unscheduled.entries.some(({ taskId }) => taskId === null)
  return (
    <aside className="planning-rail" aria-label="Planning tray">
      <RailGroup
        {...cards}
        {...overdue}
        title="Overdue"
        detail="Before this view"
        nothing="Nothing missed before this range."
        place="Tasks"
        onMore={() => onNavigate('tasks')}
      />
      <RailGroup
        {...cards}
        {...unscheduled}
        title="Unscheduled"
        detail="Drag work onto a day"
        nothing="Every task and follow-up has a date."
        place="work view"
        onMore={() => onNavigate(hasMail ? 'triage' : 'tasks')}
      />
    </aside>
  )
}

interface RailGroupProps extends CardsProps, EntryList {
  readonly title: string
  readonly detail: string
  readonly nothing: string
  /** Where the entries are that this list leaves out. */
  readonly place: string
  readonly onMore: () => void
}

function RailGroup(props: RailGroupProps) {
  const { title, detail, nothing, place, entries, total, today, planned, on, onMore } = props
  const isWhole = useDeferredValue(true, false) // the days come first, then the cards that are out of sight
  const drawn = isWhole ? entries : entries.slice(0, IN_SIGHT)
  return (
    <section className="planning-rail__group" aria-label={title}>
      <header className="planning-rail__head">
        <h2>{title}</h2>
        <span className="planning-rail__count">{total}</span>
        <p>{detail}</p>
      </header>
      <div className="planning-rail__cards">
        {drawn.map((entry) => (
          <EntryCard
            key={entry.id}
            entry={entry}
            isOverdue={isOverdue(entry, today)}
            isPlanned={planned?.entry.id === entry.id}
            on={on}
          />
        ))}
        {entries.length === 0 && <p className="planning-rail__nothing">{nothing}</p>}
      </div>
      {total > entries.length && (
        <QuietButton onClick={onMore}>{`${total - entries.length} more · open ${place}`}</QuietButton>
      )}
    </section>
  )
}
