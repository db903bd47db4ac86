import type { IsoTime } from '#shared/views/values.ts'
import { Button } from '../../components/Button.tsx'
import { BulkBar, BulkCount } from '../../rows/BulkBar.tsx'
import type { Bulk } from './use-bulk.ts'
import type { Selection } from './use-selection.ts'

export interface QueueBarProps {
  readonly selection: Selection
  readonly bulk: Bulk
  /** The time of the newest message that the user was shown of a thread. */
  readonly newestShown: (threadId: string) => IsoTime | undefined
}

/**
 * What can be done with the ticked threads, or else taken back of what was done last. They are two bars: a second press of
 * Done must not hit an Undo that has come in its place.
 */
export function QueueBar({ selection, bulk, newestShown }: QueueBarProps) {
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
          onClick={() => run('closed', (id) => completeThread(id, newestShown(id)))}
        >
          {running === 'closed' ? 'Finishing…' : 'Done'}
        </Button>
        <Button {...common} onClick={() => run('snoozed', (id) => snoozeThread(id, 'tomorrow', newestShown(id)))}>
          {running === 'snoozed' ? 'Snoozing…' : 'Snooze to tomorrow'}
        </Button>
        <Button {...common} onClick={() => selection.replace()}>
          Clear
        </Button>
      </BulkBar>
    )
  }
  if (!offer) return null
  return (
    <BulkBar key="offer">
      <BulkCount>
        {offer.actionIds.length} {offer.what}
      </BulkCount>
      <Button {...common} onClick={bulk.undo}>
        {running === 'undo' ? 'Undoing…' : 'Undo all'}
      </Button>
      <Button {...common} onClick={bulk.dismiss}>
        Dismiss
      </Button>
    </BulkBar>
  )
}
