/*
 * Offers archive, move, read and unread for the current selection, and hands each to
 * `changes.changeSelection`. Which buttons work depends on the mailbox's capabilities and, for
 * archive and move, on a source location to take the conversations out of. Moving takes a second
 * step in a dialog, which reports its choice through the same `change` function as the buttons.
 */
import { useState } from 'react'
import type { ConversationActionView } from '#shared/views/mailbox.ts'
import { Button } from '../../../components/Button.tsx'
import { allows, sourceOf } from '../changes/allowed.ts'
import { MoveDialog } from '../changes/MoveDialog.tsx'
import type { SelectAll } from '../changes/use-select-all.ts'
import { selectedCount } from '../state/inbox-state.ts'
import type { InboxModel } from '../state/use-inbox.ts'
import { useFocusHome } from './use-focus-home.ts'
import './SelectionBar.css'

/**
 * Takes the whole result of the select-all hook, so the list pane can spread it in. Without
 * `selectAll` the button for it isn't drawn.
 */
export interface SelectionBarProps extends SelectAll {
  readonly inbox: InboxModel
  /** Where the focus goes when the bar goes. */
  readonly home: () => HTMLElement | null
}

/** What can be done with the selected conversations. */
export function SelectionBar({ inbox: { state, changes }, isCounting, selectAll, home }: SelectionBarProps) {
  const { capabilities, locations, selection, total } = state
  // No `parts` are given, so the focus is looked after only when the whole bar goes, as it does
  // once nothing is selected.
  useFocusHome(home)
  const [isMoving, setIsMoving] = useState(false)
  // Without a source, Archive and Move are disabled, and an open move dialog disappears even
  // though `isMoving` is still true. Read and Unread need no source.
  const source = sourceOf(state)
  const canSetRead = allows(capabilities, 'setRead')
  // Sends the selection of the current render, not a copy from when the dialog was opened.
  const change = (action: ConversationActionView) => changes.changeSelection(selection, action)
  return (
    // biome-ignore lint/a11y/useSemanticElements: it isn't part of a form
    <div className="selection-bar" role="group" aria-label="Actions on the selected conversations">
      <span className="selection-bar__count">{selectedCount(selection).toLocaleString()} selected</span>
      <Button
        disabled={!source || !allows(capabilities, 'archive')}
        onClick={() => source && change({ kind: 'archive', sourceLocationId: source })}
      >
        Archive
      </Button>
      <Button disabled={!source || !allows(capabilities, 'move')} onClick={() => setIsMoving(true)}>
        Move to…
      </Button>
      <Button disabled={!canSetRead} onClick={() => change({ kind: 'set-read', read: true })}>
        Read
      </Button>
      <Button disabled={!canSetRead} onClick={() => change({ kind: 'set-read', read: false })}>
        Unread
      </Button>
      {selectAll && (
        <Button disabled={isCounting} focusableWhenDisabled onClick={selectAll}>
          {isCounting ? 'Counting provider matches…' : `Select all matching (${(total ?? 0).toLocaleString()} cached)`}
        </Button>
      )}
      {isMoving && source && (
        <MoveDialog source={source} locations={locations} onClose={() => setIsMoving(false)} onMove={change} />
      )}
    </div>
  )
}
