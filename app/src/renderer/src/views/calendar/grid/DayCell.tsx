/*
 * Draws one day with its number, a plus button and its cards, and takes what is dropped on it. A
 * click on the free part of the body and one on the plus button both end in `on.choose`, a drop in
 * `on.drop`; the cell passes on only its day. All it remembers itself is which planned entry was
 * dragged over it, to mark itself as the target.
 */
import { type DragEvent, type MouseEvent, memo, useRef, useState } from 'react'
import type { CalendarEntryView } from '#shared/views/calendar.ts'
import type { LocalDay } from '#shared/views/values.ts'
import { QuietButton } from '../../../components/QuietButton.tsx'
import type { CalendarActions } from '../calendar-actions.ts'
import { isOverdue } from '../calendar-entries.ts'
import { type CalendarMode, dayNumber, formatDay, sameMonth, weekdayLabel } from '../calendar-model.ts'
import type { Planned } from '../state/use-planner.ts'
import { EntryCard } from './EntryCard.tsx'
import './DayCell.css'

export interface DayCellProps {
  readonly day: LocalDay
  readonly entries: readonly CalendarEntryView[]
  readonly today: LocalDay
  /** A day of the month that is shown. */
  readonly anchor: LocalDay
  readonly mode: CalendarMode
  /** Shows all entries, also in a month. */
  readonly isExpanded: boolean
  readonly planned: Planned | null
  readonly on: CalendarActions
  /** Shows all entries, or no longer. */
  readonly onToggle: (day: LocalDay) => void
}

/**
 * With 5 entries a month cell shows 3 cards and “+2 more” until it is expanded.
 */
const MONTH_VISIBLE = 3

export const DayCell = memo(function DayCell(props: DayCellProps) {
  const { day, entries, today, anchor, mode, isExpanded, planned, on, onToggle } = props
  const plus = useRef<HTMLButtonElement>(null)
  // Compared by identity with `planned` when drawn. No dragleave follows a drop, but the mark
  // still goes, because `planned` is then no longer the same object.
  const [under, setUnder] = useState<Planned | null>(null) // what is dragged over this day
  const isWhole = mode === 'week' || isExpanded
  const shown = isWhole ? entries : entries.slice(0, MONTH_VISIBLE)
  // Stays true while the day is expanded, as the same button then reads “Show less”.
  const hasMore = mode === 'month' && entries.length > MONTH_VISIBLE
  const date = formatDay(day)

  const leave = ({ currentTarget, relatedTarget }: DragEvent) => {
    // This event also bubbles up when the pointer passes between children of the cell. The mark
    // goes only if the pointer enters something outside, or nothing at all: `contains(null)` is
    // false.
    if (!currentTarget.contains(relatedTarget as Node | null)) setUnder(null)
  }
  const drop = (event: DragEvent) => {
    event.preventDefault()
    on.drop(day)
  }
  const pressBody = ({ target }: MouseEvent) => {
    // Clicks on the cards and on the “more” button bubble up to here. They have handlers of their
    // own and must not choose the day as well.
    if ((target as Element).closest('button')) return
    plus.current?.focus() // has it again when the form for a new task closes
    on.choose(day)
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields
    <div
      className="calendar-day"
      role="group"
      aria-label={`${weekdayLabel(day, true)}, ${date}${entries.length > 0 ? `, ${entries.length} items` : ''}`}
      data-today={day === today}
      data-outside={mode === 'month' && !sameMonth(day, anchor)}
      data-full={mode === 'month' && shown.length >= MONTH_VISIBLE}
      data-target={planned !== null && under === planned}
      onDragEnter={() => setUnder(planned)}
      onDragOver={acceptDrag}
      onDragLeave={leave}
      onDrop={drop}
    >
      <header className="calendar-day__head">
        <span className="calendar-day__number">{dayNumber(day)}</span>
        <button
          ref={plus}
          type="button"
          className="calendar-day__add"
          aria-label={planned ? `Plan the selected item on ${date}` : `Add task on ${date}`}
          onClick={() => on.choose(day)}
        >
          +
        </button>
      </header>
      {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: the plus button does the same */}
      <div className="calendar-day__body" onClick={pressBody}>
        {shown.map((entry) => (
          <EntryCard
            key={entry.id}
            entry={entry}
            isOverdue={isOverdue(entry, today)}
            isPlanned={planned?.entry.id === entry.id}
            on={on}
          />
        ))}
        {entries.length === 0 && <span className="calendar-day__hint">Add a task</span>}
        {hasMore && (
          <QuietButton onClick={() => onToggle(day)}>
            {isExpanded ? 'Show less' : `+${entries.length - shown.length} more`}
          </QuietButton>
        )}
      </div>
    </div>
  )
})

/** Of any drag: one that began elsewhere would else open its file in the window. */
function acceptDrag(event: DragEvent): void {
  // Cancelling dragover is also what lets the browser send a drop event here.
  event.preventDefault()
  const { dataTransfer } = event
  // The effect must be one that the source allows, or the drop is refused. A card without a task
  // allows only 'copy'.
  dataTransfer.dropEffect = dataTransfer.effectAllowed === 'copy' ? 'copy' : 'move'
}
