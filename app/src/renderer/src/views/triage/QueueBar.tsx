import { Button } from '../../components/Button.tsx'
import { firstClick } from '../../components/first-click.ts'
import { BulkBar, BulkCount, BulkSentence } from '../../rows/BulkBar.tsx'
import type { Bulk } from './use-bulk.ts'
import type { Selection } from './use-selection.ts'

export interface QueueBarProps {
  readonly selection: Selection
  readonly bulk: Bulk
}

/**
 * What can be done with the ticked threads, and taken back of what was done last. Without ticks it is another bar: a second
 * press of Done must not hit an Undo that has come in its place.
 */
export function QueueBar({ selection, bulk }: QueueBarProps) {
  const { running, run } = bulk
  const common = { disabled: running !== null, focusableWhenDisabled: true }
  if (selection.ids.size > 0) {
    const { completeThread, snoozeThread } = window.tolvane
    return (
      <BulkBar key="selection" isOfList>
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
        <Offer bulk={bulk} />
      </BulkBar>
    )
  }
  return (
    <BulkBar key="offer" isOfList>
      <Offer bulk={bulk} />
      <Button {...common} onClick={bulk.dismiss}>
        Dismiss
      </Button>
    </BulkBar>
  )
}

function Offer({ bulk }: Pick<QueueBarProps, 'bulk'>) {
  const { running, offer } = bulk
  if (!offer) return null
  const common = { disabled: running !== null, focusableWhenDisabled: true }
  const { actionIds, what, left } = offer
  return (
    <>
      {actionIds.length > 0 && (
        <BulkCount>
          {actionIds.length} {what}
        </BulkCount>
      )}
      {left && <BulkSentence>{left}</BulkSentence>}
      {actionIds.length > 0 && (
        <Button {...common} onClick={firstClick(bulk.undo)}>
          {running === 'undo' ? 'Undoing…' : 'Undo all'}
        </Button>
      )}
    </>
  )
}
