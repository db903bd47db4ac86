import { useEffect, useRef } from 'react'
import type { TriageRow } from '#shared/views/triage.ts'
import { Button } from '../../../components/Button.tsx'
import { firstClick } from '../../../components/first-click.ts'
import type { ItemState } from './use-item.ts'

export function SnoozeChooser({ state }: { readonly state: ItemState }) {
  const first = useRef<HTMLButtonElement>(null)
  useEffect(() => first.current?.focus(), []) // a key has opened it: the next one chooses
  const isBusy = state.busy !== null
  return (
    // biome-ignore lint/a11y/useSemanticElements: it isn't part of a form
    <div
      className="triage-panel"
      role="group"
      aria-label="Snooze"
      onKeyDown={({ key }) => {
        if (key === 'Escape') state.toggleSnooze()
      }}
    >
      <span>back in the queue</span>
      <Button ref={first} disabled={isBusy} focusableWhenDisabled onClick={() => state.snooze('tomorrow')}>
        tomorrow
      </Button>
      <Button disabled={isBusy} focusableWhenDisabled onClick={() => state.snooze('next-week')}>
        Monday
      </Button>
      <Button disabled={isBusy} focusableWhenDisabled onClick={state.toggleSnooze}>
        Cancel
      </Button>
    </div>
  )
}

export interface FeedbackPanelProps extends Pick<TriageRow, 'verdict'> {
  readonly actionId: string
  readonly state: ItemState
}

export function FeedbackPanel({ actionId, verdict, state }: FeedbackPanelProps) {
  const { busy } = state
  return (
    // biome-ignore lint/a11y/useSemanticElements: it isn't part of a form
    <div className="triage-panel" role="group" aria-label="AI grading actions">
      <span>Was the AI classification useful?</span>
      <Button
        disabled={busy !== null || verdict === 'good'}
        focusableWhenDisabled
        onClick={() => state.judge('good', actionId)}
      >
        Good call
      </Button>
      <Button disabled={busy !== null} focusableWhenDisabled onClick={firstClick(state.toggleNote)}>
        Wrong
      </Button>
      <Button
        disabled={busy !== null}
        focusableWhenDisabled
        title="Removes this classification and puts the thread back in the queue."
        onClick={() => state.undo(actionId)}
      >
        {busy === 'undo' ? 'Undoing…' : 'Undo AI action'}
      </Button>
    </div>
  )
}
