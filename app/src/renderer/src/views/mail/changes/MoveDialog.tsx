import type { ConversationActionView, MailLocationView } from '#shared/views/mailbox.ts'
import { Dialog } from '../../../components/dialog/Dialog.tsx'
import { locationPath } from '../rail/locations.ts'
import { destinationsFrom } from './allowed.ts'
import './MoveDialog.css'

export interface MoveDialogProps {
  readonly source: string
  readonly locations: readonly MailLocationView[]
  readonly onClose: () => void
  readonly onMove: (move: ConversationActionView) => void
}

export function MoveDialog({ source, locations, onClose, onMove }: MoveDialogProps) {
  const destinations = destinationsFrom(source, locations)
  const choose = (destinationLocationId: string) => {
    onClose()
    onMove({ kind: 'move', sourceLocationId: source, destinationLocationId })
  }
  return (
    <Dialog title="Move to…" width={420} onClose={onClose}>
      {destinations.length === 0 ? (
        <p>There is no other folder or label to move mail to.</p>
      ) : (
        <ul className="move-dialog">
          {destinations.map((location) => (
            <li key={location.id}>
              <button type="button" className="move-dialog__destination" onClick={() => choose(location.id)}>
                {locationPath(location, locations)}
              </button>
            </li>
          ))}
        </ul>
      )}
    </Dialog>
  )
}
