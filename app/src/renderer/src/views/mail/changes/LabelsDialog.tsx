import { useState } from 'react'
import type { ConversationActionView, MailLocationView } from '#shared/views/mailbox.ts'
import { Button } from '../../../components/Button.tsx'
import { Dialog } from '../../../components/dialog/Dialog.tsx'
import { DialogActions } from '../../../components/dialog/DialogActions.tsx'
import { useLoaded } from '../../../hooks/use-loaded.ts'
import { locationName, ownLocations } from '../rail/locations.ts'
import { type LabelChoice, labelMark, nextChoice } from './label-choices.ts'
import './LabelsDialog.css'

export interface LabelsDialogProps {
  readonly threadId: string
  readonly locations: readonly MailLocationView[]
  readonly onClose: () => void
  readonly onApply: (change: ConversationActionView) => void
}

export function LabelsDialog({ threadId, locations, onClose, onApply }: LabelsDialogProps) {
  const labels = ownLocations(locations)
  const read = useLoaded(threadId, () => window.tolvane.conversationLabelStates(threadId))
  const states = read.value ?? []
  const [choices, setChoices] = useState<ReadonlyMap<string, LabelChoice>>(new Map())
  const chosen = (choice: LabelChoice) => labels.map(({ id }) => id).filter((id) => choices.get(id) === choice)
  const apply = () => {
    onClose()
    onApply({ kind: 'set-labels', add: chosen('add'), remove: chosen('remove') })
  }
  return (
    <Dialog title="Gmail labels" width={420} holdsChoices onClose={onClose}>
      <p>Checked means all messages, a dash means mixed. Click to add, remove, or leave unchanged.</p>
      <ul className="labels-dialog__labels">
        {labels.map((label) => {
          const { id } = label
          const state = states.find(({ locationId }) => locationId === id)?.state ?? 'none'
          const choice = choices.get(id)
          const { symbol, words, checked } = labelMark(state, choice)
          return (
            <li key={id}>
              {/* biome-ignore lint/a11y/useSemanticElements: a native box has no third state to click to */}
              <button
                type="button"
                role="checkbox"
                aria-checked={checked}
                className="labels-dialog__label"
                data-changes={choice !== undefined}
                onClick={() => setChoices(new Map(choices).set(id, nextChoice(state, choice)))}
              >
                <span className="labels-dialog__mark" aria-hidden="true">
                  {symbol}
                </span>
                <span className="labels-dialog__name">{locationName(label)}</span>
                <span className="labels-dialog__words">{words}</span>
              </button>
            </li>
          )
        })}
      </ul>
      <DialogActions>
        <Button onClick={onClose}>Cancel</Button>
        <Button tone="primary" onClick={apply}>
          Apply labels
        </Button>
      </DialogActions>
    </Dialog>
  )
}
