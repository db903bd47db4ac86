import type { DraftView } from '#shared/views/drafts.ts'
import { Button } from '../../../components/Button.tsx'
import { firstClick } from '../../../components/first-click.ts'
import { draftActionLabel } from './agent-facts.ts'
import type { ItemState } from './use-item.ts'
import './WorkActions.css'

export interface WorkActionsProps {
  readonly state: ItemState
  readonly drafts: readonly DraftView[]
  readonly drafterEnabled: boolean
  /** There is an agent's action to judge. */
  readonly canJudge: boolean
  readonly onOpenDraft: (draftId: string) => void
}

/** What clears the queue, at the same place in every row. */
export function WorkActions({ state, drafts, drafterEnabled, canJudge, onOpenDraft }: WorkActionsProps) {
  const { busy, panels } = state
  const common = { disabled: busy !== null, focusableWhenDisabled: true }
  return (
    // biome-ignore lint/a11y/useSemanticElements: it isn't part of a form
    <div className="triage-lane" role="group" aria-label="Work actions" inert={state.reply.isShown}>
      <Button {...common} title="Marks this thread done. Reversible from the bar below." onClick={state.done}>
        {busy === 'done' ? 'Finishing…' : 'Done'}
      </Button>
      {!drafts.some(({ kind }) => kind === 'reply') && (
        <Button
          tone="primary"
          focusableWhenDisabled
          disabled={busy !== null || !drafterEnabled}
          title={
            drafterEnabled
              ? 'Creates an AI reply draft for review. Nothing is sent.'
              : 'The Drafter is turned off in Agents.'
          }
          onClick={state.writeReply}
        >
          {busy === 'reply' ? 'Preparing…' : 'Reply'}
        </Button>
      )}
      {drafts.map((draft) => (
        <Button
          key={draft.id}
          {...common}
          tone={draft.state === 'approved' ? 'default' : 'primary'}
          title="Opens the shared Composer beside the newest message."
          onClick={() => onOpenDraft(draft.id)}
        >
          {draftActionLabel(draft)}
        </Button>
      ))}
      <Button
        {...common}
        title="Takes this thread out of Today until the day you choose."
        onClick={firstClick(state.toggleSnooze)}
      >
        Snooze
      </Button>
      {canJudge && (
        <button
          type="button"
          className="triage-more"
          aria-label="AI feedback and undo"
          title="AI feedback and undo"
          aria-expanded={panels.feedback}
          onClick={firstClick(state.toggleFeedback)}
        >
          <span aria-hidden="true">•••</span>
        </button>
      )}
    </div>
  )
}
