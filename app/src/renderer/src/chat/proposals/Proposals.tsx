/*
 * Lists the changes that one answer proposes, with a heading that sums up where they stand. The
 * stored proposals become rows through proposalRows, and each row is drawn by an Offer. If more
 * than one is still open, a plan above them decides on all of these at once. The running action is
 * matched by id: one about the turn shows its progress here, and one about a row hands its start
 * time to that offer.
 */
import type { ChatTurnView } from '#shared/views/chat.ts'
import { Button } from '../../components/Button.tsx'
import type { ConversationState } from '../conversation/conversation.ts'
import type { Decisions } from './decide.ts'
import { Offer } from './Offer.tsx'
import { canApplyTogether, type ProposalRow, proposalRows } from './proposal-rows.ts'
import './Proposals.css'

export interface ProposalsProps {
  readonly turn: ChatTurnView
  /** Nothing else begins meanwhile. */
  readonly busy: boolean
  /**
   * Narrowed to the two fields used here, so a caller need not have a whole conversation state.
   */
  readonly state: Pick<ConversationState, 'action' | 'draftFailures'>
  readonly decide: Decisions
}

/** All that an answer offers to change, and what has been decided about it. */
export function Proposals({ turn, busy, state, decide }: ProposalsProps) {
  const { action, draftFailures } = state
  // Busy goes in here, while the rows are built, and again to each Offer, where undo depends on
  // it.
  const rows = proposalRows(turn.proposals, { busy })
  // Settled rows stay in the list but not in the plan: of three rows with one declined, the plan
  // counts and applies two.
  const offered = rows.filter((row) => row.state === 'offered')
  if (rows.length === 0) return null
  // Applying or declining all runs under the id of the turn, a single decision under that of its
  // offer or action. Progress is therefore shown only for the turn it belongs to, and not under
  // other answers.
  const progress = action?.about === turn.id ? action.progress : ''
  // Made from all rows and not just the open ones, so the heading doesn't change as decisions are
  // made. It also names the section for screen readers.
  const label = labelOf(rows)
  return (
    <section className="chat-proposals" aria-label={label}>
      <header className="chat-proposals__head">
        <span>{label}</span>
        <span>
          {offered.length === 0 ? 'Decision recorded' : busy ? 'Available after current action' : 'Ready to run'}
        </span>
      </header>
      {offered.length > 1 && <Plan {...{ offered, busy, decide }} turnId={turn.id} />}
      {progress && (
        <p className="chat-proposals__progress" role="status">
          {progress}
        </p>
      )}
      {rows.map((row) => (
        <Offer
          key={row.id}
          row={row}
          busy={busy}
          draftingSince={action?.about === row.id ? action.startedAt : undefined}
          failure={draftFailures[row.id] ?? ''}
          decide={decide}
        />
      ))}
    </section>
  )
}

interface PlanProps extends Pick<ProposalsProps, 'busy' | 'decide'> {
  readonly turnId: string
  readonly offered: readonly ProposalRow[]
}

/**
 * The buttons for all open offers of a turn. They pass on the turn's id, by which the progress
 * finds its way back to this section, and the rows in the order shown, which is the order they are
 * carried out in.
 */
function Plan({ turnId, offered, busy, decide }: PlanProps) {
  // If the offers cannot go together, the button to apply them is left out and each has to be
  // applied on its own. Declining all stays possible either way.
  const together = canApplyTogether(offered)
  const count = offered.length
  return (
    <div className="chat-proposals__plan">
      <p>
        <strong>Proposed updates</strong>
        <span>
          {together ? `${count} reviewable actions · runs in order` : `${count} actions · review individually`}
        </span>
      </p>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields */}
      <div role="group" aria-label="Plan actions">
        {together && (
          <Button tone="primary" disabled={busy} focusableWhenDisabled onClick={() => decide.applyAll(turnId, offered)}>
            Apply {count} actions
          </Button>
        )}
        <Button disabled={busy} focusableWhenDisabled onClick={() => decide.declineAll(turnId, offered)}>
          Decline all
        </Button>
      </div>
    </div>
  )
}

/**
 * Several rows get the general plural, even with a draft among them. Only a draft that stands
 * alone is named after the Drafter.
 */
function labelOf(rows: readonly ProposalRow[]): string {
  if (rows.length > 1) return 'Suggested actions'
  return rows[0]?.kind === 'draft_reply' ? 'Drafter action' : 'Suggested action'
}
