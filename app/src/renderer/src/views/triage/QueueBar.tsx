import { Button } from '../../components/Button.tsx'
import { BulkBar, BulkCount, BulkSentence } from '../../rows/BulkBar.tsx'
import type { Bulk } from './use-bulk.ts'
import type { Selection } from './use-selection.ts'

export interface QueueBarProps {
  readonly selection: Selection
  readonly bulk: Bulk
}

/**
 * What can be done with the ticked threads, or else taken back of what was done last. They are two bars: a second press of
 * Done must not hit an Undo that has come in its place.
 */
export function QueueBar({ selection, bulk }: QueueBarProps) {
  const { running, offer, run } = bulk
  const common = { disabled: running !== null, focusableWhenDisabled: true }
  if (selection.ids.size > 0) {
    const { completeThread, snoozeThread } = window.tolvane
    return (
      <BulkBar key="selection">
        <BulkCount>{selection.ids.size} selected</BulkCount>
        <Button
          {...common}
          title="Marks each selected thread handled. Reversible."
          onClick={() => run('closed', completeThread)}
        >
          {running === 'closed' ? 'Finishing…' : 'Done'}
        </Button>
        <Button {...common} onClick={() => run('snoozed', (id, shown) => snoozeThread(id, 'tomorrow', shown))}>
          {running === 'snoozed' ? 'Snoozing…' : 'Snooze to tomorrow'}
        </Button>
        <Button {...common} onClick={() => selection.replace()}>
          Clear
        </Button>
      </BulkBar>
    )
  }
  if (!offer) return null
  const { actionIds, what, left } = offer
  return (
    <BulkBar key="offer">
      {actionIds.length > 0 && (
        <BulkCount>
          {actionIds.length} {what}
        </BulkCount>
      )}
      {left && <BulkSentence>{left}</BulkSentence>}
      {actionIds.length > 0 && (
        <Button {...common} onClick={bulk.undo}>
          {running === 'undo' ? 'Undoing…' : 'Undo all'}
        </Button>
      )}
      <Button {...common} onClick={bulk.dismiss}>
        Dismiss
      </Button>
    </BulkBar>
  )
}
