/*
 * Draws one entry as a button that can be clicked, dragged, planned with a key or asked for its
 * menu. It changes nothing itself: each gesture goes out through `on` together with the entry.
 * Whether the entry can be planned is worked out once, and decides on dragging, the key and the
 * tooltip alike.
 */
import { type DragEvent, type KeyboardEvent, memo } from 'react'
import type { CalendarEntryView } from '#shared/views/calendar.ts'
import { menuable } from '../../../components/context-menu/menu-anchor.ts'
import type { CalendarActions } from '../calendar-actions.ts'
import { canPlan, cardLine } from '../calendar-entries.ts'
import './EntryCard.css'

export interface EntryCardProps {
  readonly entry: CalendarEntryView
  readonly isOverdue: boolean
  /** It waits for its day. */
  readonly isPlanned: boolean
  readonly on: CalendarActions
}

export const EntryCard = memo(function EntryCard({ entry, isOverdue, isPlanned, on }: EntryCardProps) {
  const isMovable = canPlan(entry)
  const menu = menuable((at) => on.openMenu(entry, at))
  const press = (event: KeyboardEvent) => {
    // Shift makes no difference, since the key is lowercased. With Ctrl, Alt or Meta the press
    // goes to the menu's handler, as does P on a card that can't be planned.
    const isP = event.key.toLowerCase() === 'p' && !event.altKey && !event.metaKey && !event.ctrlKey
    if (isP && isMovable) on.plan(entry)
    else menu.onKeyDown(event)
  }
  const startDrag = ({ dataTransfer }: DragEvent) => {
    // The day cell doesn't read this text on a drop. The entry is known from `on.drag` below.
    dataTransfer.setData('text/plain', entry.id)
    dataTransfer.effectAllowed = entry.taskId === null ? 'copy' : 'move' // a conversation stays, beside its new task
    on.drag(entry)
  }
  return (
    <button
      type="button"
      className="calendar-card"
      title={
        isMovable ? 'Open · drag or press P to plan · Shift+F10 for actions' : 'Open source · Shift+F10 for actions'
      }
      data-thread-id={entry.threadId ?? undefined}
      data-kind={entry.kind}
      data-completed={entry.completedAt !== null}
      data-overdue={isOverdue}
      data-safety={entry.safety}
      data-planned={isPlanned}
      draggable={isMovable}
      onDragStart={startDrag}
      onDragEnd={on.endDrag}
      onClick={() => on.open(entry)}
      onContextMenu={menu.onContextMenu}
      onKeyDown={press}
    >
      <span className="calendar-card__title" dir="auto">
        {entry.title}
      </span>
      <span className="calendar-card__line" dir="auto">
        {cardLine(entry)}
      </span>
    </button>
  )
})
