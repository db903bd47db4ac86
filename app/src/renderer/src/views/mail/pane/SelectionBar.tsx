import { useState } from 'react'
import type { ConversationActionView } from '#shared/views/mailbox.ts'
import { Button } from '../../../components/Button.tsx'
import { allows, sourceOf } from '../changes/allowed.ts'
import { MoveDialog } from '../changes/MoveDialog.tsx'
import { type InboxState, selectedCount } from '../state/inbox-state.ts'
import { useFocusHome } from './use-focus-home.ts'
import './SelectionBar.css'

export interface SelectionBarProps {
  readonly state: InboxState
  readonly onChange: (action: ConversationActionView) => void
  /** Absent when all that the provider has for the list is on this page. */
  readonly onSelectAll?: () => void
  readonly isCounting: boolean
  /** Where the focus goes when the bar goes. */
  readonly home: () => HTMLElement | null
}

/** What can be done with the selected conversations. */
export function SelectionBar({ state, onChange, onSelectAll, isCounting, home }: SelectionBarProps) {
  const { capabilities, locations, selection, total } = state
  useFocusHome(home)
  const [isMoving, setIsMoving] = useState(false)
  const source = sourceOf(state)
  const canSetRead = allows(capabilities, 'setRead')
  return (
    // biome-ignore lint/a11y/useSemanticElements: it isn't part of a form
    <div className="selection-bar" role="group" aria-label="Actions on the selected conversations">
      <span className="selection-bar__count">{selectedCount(selection).toLocaleString()} selected</span>
      <Button
        disabled={!source || !allows(capabilities, 'archive')}
        onClick={() => source && onChange({ kind: 'archive', sourceLocationId: source })}
      >
        Archive
      </Button>
      <Button disabled={!source || !allows(capabilities, 'move')} onClick={() => setIsMoving(true)}>
        Move to…
      </Button>
      <Button disabled={!canSetRead} onClick={() => onChange({ kind: 'set-read', read: true })}>
        Read
      </Button>
      <Button disabled={!canSetRead} onClick={() => onChange({ kind: 'set-read', read: false })}>
        Unread
      </Button>
      {onSelectAll && (
        <Button disabled={isCounting} focusableWhenDisabled onClick={onSelectAll}>
          {isCounting ? 'Counting provider matches…' : `Select all matching (${(total ?? 0).toLocaleString()} cached)`}
        </Button>
      )}
      {isMoving && source && (
        <MoveDialog source={source} locations={locations} onClose={() => setIsMoving(false)} onMove={onChange} />
      )}
    </div>
  )
}
