/*
 * Draws the dock's standing line: a summary of the drafts and the buttons that apply now. It keeps
 * no state of its own: `dockSummary` turns the drafts and the running Drafter into words and
 * decides whether a draft can be asked for, while clicks go back to the dock or to the caller
 * through `onDraft`.
 */
import type { Ref } from 'react'
import { Button } from '../components/Button.tsx'
import { firstClick } from '../components/first-click.ts'
import { dockSummary } from './dock-words.ts'
import type { Dock } from './use-dock.ts'

export interface DockLineProps {
  readonly dock: Dock
  readonly toggleRef: Ref<HTMLButtonElement>
  readonly showReply: boolean
  readonly onDraft: () => void
}

/** What stands in the dock always: what there is, and what can be done. */
export function DockLine({ dock, toggleRef, showReply, onDraft }: DockLineProps) {
  const { drafts, isOpen, draftingSince, toggle, answer } = dock
  const isDrafting = draftingSince !== null
  const { headline, detail, canDraft } = dockSummary(drafts, isDrafting)
  // Drafts that aren't there yet count as none, so the button that opens them stays away until
  // there is one to show.
  const count = drafts?.length ?? 0
  return (
    <div className="thread-dock__line">
      <p className="thread-dock__summary">
        <strong>{headline}</strong>
        {detail && <span title={detail}>{detail}</span>}
      </p>
      {count > 0 && (
        <Button ref={toggleRef} title={isOpen ? 'Hide the drafts' : 'Open the drafts'} onClick={firstClick(toggle)}>
          {isOpen ? 'Hide drafts' : count === 1 ? 'Review draft' : 'Review drafts'}
        </Button>
      )}
      {canDraft && (
        <Button title="Creates an AI suggestion in the Composer. Nothing is sent." onClick={onDraft}>
          Draft reply
        </Button>
      )}
      {showReply && (
        <Button tone="primary" disabled={isDrafting} onClick={() => answer('reply')}>
          Reply
        </Button>
      )}
    </div>
  )
}
