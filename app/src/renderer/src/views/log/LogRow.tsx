/*
 * Draws one journal entry with its tags, its held-back draft and its controls. Undo can be reached
 * by the button or the U key, and the menu by the row's own handlers or the dots button; all of
 * them call the shared actions with the entry. The row is memoised, so it relies on its props
 * keeping their identity while nothing has changed.
 */
import { type KeyboardEvent, type MouseEvent, memo } from 'react'
import type { ActivityItem } from '#shared/views/activity.ts'
import { composeKeyHandlers } from '../../components/compose-key-handlers.ts'
import { type MenuAnchor, menuable } from '../../components/context-menu/menu-anchor.ts'
import { formatWhen } from '../../components/format-when.ts'
import { Pill } from '../../components/Pill.tsx'
import { TableRow } from '../../rows/Table.tsx'
import type { RowFocus } from '../../rows/use-row-focus.ts'
import { UndoButton } from './UndoButton.tsx'
import './LogRow.css'

/** What rows ask of the screen. The same object for as long as it is there. */
export interface LogRowActions extends Pick<RowFocus, 'row'> {
  readonly undo: (entry: ActivityItem) => void
  readonly openMenu: (entry: ActivityItem, at: MenuAnchor) => void
}

export interface LogRowProps {
  readonly entry: ActivityItem
  /**
   * One Date shared by the rows and renewed by the day; a fresh one per render would defeat the
   * memo.
   */
  readonly now: Date
  readonly last: boolean
  readonly on: LogRowActions
}

/** One entry of the journal. Drawn again only when something about it has changed: there may be a thousand. */
export const LogRow = memo(function LogRow({ entry, now, last, on }: LogRowProps) {
  const { id, agent, summary, confidence, hasSideEffect, createdAt, undoneAt, reversible } = entry
  // These handlers are spread on the row, and their onKeyDown is then replaced by one composed
  // with press, so both get the key.
  const menu = menuable((at) => on.openMenu(entry, at))
  // An undone entry offers no second undo, and it shows its reversal time instead of the dash.
  const canUndo = reversible && !undoneAt
  const press = (event: KeyboardEvent) => {
    const { key, ctrlKey, metaKey, altKey, repeat } = event
    // Takes a plain, lower-case u alone: shortcuts with a modifier pass through, and a key held
    // down doesn't ask again and again.
    if (key !== 'u' || ctrlKey || metaKey || altKey || repeat || !canUndo) return
    event.preventDefault()
    on.undo(entry)
  }
  const openMenu = ({ currentTarget }: MouseEvent<HTMLElement>) => {
    // The menu opens at the lower right corner of the button, which is also handed over as its
    // focus target.
    const { right: x, bottom: y } = currentTarget.getBoundingClientRect()
    on.openMenu(entry, { x, y, element: currentTarget, focusTarget: currentTarget })
  }
  const draft = declined(entry)
  return (
    <TableRow
      ref={on.row(id)}
      {...menu}
      onKeyDown={composeKeyHandlers(menu.onKeyDown, press)}
      className="log-row"
      last={last}
    >
      <time className="log-row__time" dateTime={createdAt}>
        {formatWhen(createdAt, now)}
      </time>
      <span className="log-row__agent">{agent}</span>
      <div className="log-row__what">
        <span className="selectable" dir="auto">
          {summary}
        </span>
        {confidence !== undefined && <span className="log-row__tag">confidence {confidence.toFixed(2)}</span>}
        {undoneAt && <span className="log-row__tag">reversed {formatWhen(undoneAt, now)}</span>}
        {draft && (
          <details className="log-row__draft">
            <summary>what it would have said</summary>
            <p className="selectable" dir="auto">
              {draft}
            </p>
          </details>
        )}
      </div>
      {hasSideEffect && <Pill tone="waiting">mailbox</Pill>}
      <div className="log-row__controls">
        {canUndo && <UndoButton id={id} onUndo={() => on.undo(entry)} />}
        {!reversible && !undoneAt && (
          <span className="log-row__tag" title="This action was recorded as not reversible.">
            —
          </span>
        )}
        <button
          type="button"
          className="log-row__more"
          aria-label={`More actions for ${summary}`}
          title="More actions"
          onClick={openMenu}
        >
          <span aria-hidden="true">•••</span>
        </button>
      </div>
    </TableRow>
  )
})

/** What an agent wrote and held back, since it wasn't sure enough. */
function declined({ payload: { reason, body } }: ActivityItem): string | null {
  // The body has to be checked to be a string before it can be trimmed. A blank one such as ' '
  // gives null, so no empty fold-out is drawn; any other is returned with its spacing untouched.
  return reason === 'below_floor' && typeof body === 'string' && body.trim() !== '' ? body : null
}
