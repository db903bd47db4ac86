import { Button } from '../../components/Button.tsx'
import { firstClick } from '../../components/first-click.ts'
import './WorkspaceFoot.css'

export interface WorkspaceFootProps {
  readonly isDone: boolean
  readonly isBusy: boolean
  readonly isSaving: boolean
  /** Something in the fields is not stored. */
  readonly isChanged: boolean
  readonly onSave: () => void
  /** What the button for it says. Without it there is none. */
  readonly askVesk: string | undefined
  readonly onAskVesk: () => void
  readonly onToggleDone: () => void
}

/** Always in sight: whether all is stored, and what the task is waiting for. */
export function WorkspaceFoot(props: WorkspaceFootProps) {
  const { isDone, isBusy, isSaving, isChanged, onSave, askVesk, onAskVesk, onToggleDone } = props
  const state = isBusy || isSaving ? 'Saving…' : isChanged ? 'Unsaved changes' : 'All changes saved'
  return (
    <footer className="workspace-foot">
      <span className="workspace-foot__state" data-changed={state === 'Unsaved changes'}>
        {state}
      </span>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the press must not leave the field, which would save it first */}
      <span onMouseDown={(event) => event.preventDefault()}>
        <Button disabled={isBusy || isSaving || !isChanged} focusableWhenDisabled onClick={onSave}>
          Save
        </Button>
      </span>
      {askVesk && (
        <Button disabled={isBusy} focusableWhenDisabled onClick={onAskVesk}>
          {askVesk}
        </Button>
      )}
      <Button tone="primary" disabled={isBusy} focusableWhenDisabled onClick={firstClick(onToggleDone)}>
        {isDone ? 'Reopen task' : 'Mark done'}
      </Button>
    </footer>
  )
}
