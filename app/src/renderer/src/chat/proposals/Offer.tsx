/*
 * Draws one proposed change in the form that fits its state: a draft being written, a finished
 * draft, an open choice or a settled decision. Offer only picks the form; Open and Settled hold
 * the buttons, and Facts shows the target and preview in all of them. No outcome is stored here: a
 * press calls decide, and the next row that is passed in shows what came of it.
 */
import { type ReactNode, useId } from 'react'
import { DraftingStatus } from '../../agents/DraftingStatus.tsx'
import { pressOnce } from '../../components/Button.tsx'
import { QuietButton } from '../../components/QuietButton.tsx'
import type { Decisions } from './decide.ts'
import type { ProposalRow } from './proposal-rows.ts'
import './Offer.css'

export interface OfferProps {
  readonly row: ProposalRow
  /** Nothing can be begun now. */
  readonly busy: boolean
  /** When its draft was begun, on the clock of `Date.now`. Undefined while none is being written. */
  readonly draftingSince: number | undefined
  /** Why its last draft came to nothing, or ''. */
  readonly failure: string
  readonly decide: Decisions
}

/** One change that Vesk offers: what would be done, then what the user has decided, and the way back. */
export function Offer({ row, busy, draftingSince, failure, decide }: OfferProps) {
  const { kind, state, result, changed } = row
  const isDraft = kind === 'draft_reply'
  // Tested before the state, so a running draft hides its own buttons whatever the row says. For
  // other kinds a start time is ignored.
  if (isDraft && draftingSince !== undefined) {
    return (
      <div className="chat-offer selectable" aria-busy="true">
        <Facts row={row} />
        <DraftingStatus state="working" startedAt={draftingSince} />
      </div>
    )
  }
  // Only an explicit false gives the neutral look; an undefined changed counts as success. An
  // applied draft without a result falls through to Settled.
  if (isDraft && state === 'applied' && result) {
    return (
      <div className="chat-offer selectable">
        <Facts row={row} />
        <DraftingStatus state={changed === false ? 'neutral' : 'success'} message={result} />
      </div>
    )
  }
  // Open takes no busy, because its buttons go by the row's own disabled, while Settled needs it
  // for undo.
  return state === 'offered' ? <Open {...{ row, failure, decide }} /> : <Settled {...{ row, busy, decide }} />
}

/**
 * Offers the choice between applying and declining. After a failed draft the same apply button
 * serves as the retry, with the reason shown below it.
 */
function Open({ row, failure, decide }: Pick<OfferProps, 'row' | 'failure' | 'decide'>) {
  const factsId = useId()
  const { tone, disabled, note } = row
  // A failure changes only the words of the apply button: a press still applies the same row, and
  // Decline goes on naming the original label.
  const [label, cue] = failure ? ['Try drafting again', 'Retry Drafter'] : [row.label, row.cta]
  // Refers to the facts only if they hold something; otherwise both buttons would point at an
  // empty description.
  const describedBy = row.target || row.preview || note ? factsId : undefined
  return (
    <div className="chat-offer selectable" data-tone={tone}>
      <Facts row={row} id={factsId}>
        {note && <p className="chat-offer__note">{note}</p>}
      </Facts>
      <div className="chat-offer__choice">
        <button
          type="button"
          className="chat-offer__chip"
          aria-label={`${cue}: ${label}`}
          aria-describedby={describedBy}
          aria-disabled={disabled}
          onClick={() => !disabled && decide.apply(row)}
          onKeyDown={pressOnce}
        >
          <span dir="auto">{label}</span>
          <span className="chat-offer__cue">{cue} →</span>
        </button>
        <QuietButton
          label={`Decline: ${row.label}`}
          describedBy={describedBy}
          disabled={disabled}
          focusableWhenDisabled
          onClick={() => decide.decline(row)}
        >
          Decline
        </QuietButton>
      </div>
      {failure && <DraftingStatus state="error" message={failure} />}
    </div>
  )
}

/**
 * Shows a decision that has been made, with undo while it can still be taken back. Undo needs the
 * id of the recorded action, not that of the proposal, so a row without one gets no button.
 */
function Settled({ row, busy, decide }: Pick<OfferProps, 'row' | 'busy' | 'decide'>) {
  const { label, state, actionId, undone, result } = row
  // Undone is looked at before this for the sign: an applied row that was undone shows '↩' and not
  // '✓', and its result is hidden because it no longer holds. Whatever is neither undone nor
  // applied gets the dot.
  const isApplied = state === 'applied'
  return (
    <div className="chat-offer selectable" data-settled="true">
      <Facts row={row} />
      <p className="chat-offer__decision">
        <span aria-hidden="true">{undone ? '↩' : isApplied ? '✓' : '·'}</span>
        <span dir="auto">
          {label}
          {undone && ' — undone'}
        </span>
        {actionId !== undefined && !undone && (
          <QuietButton
            label={`Undo: ${label}`}
            disabled={busy}
            focusableWhenDisabled
            onClick={() => decide.undo(actionId)}
          >
            undo
          </QuietButton>
        )}
      </p>
      {isApplied && !undone && result && <p className="chat-offer__result">{result}</p>}
    </div>
  )
}

interface FactsProps extends Pick<OfferProps, 'row'> {
  /**
   * Set by Open alone, whose buttons are described by this element.
   */
  readonly id?: string
  readonly children?: ReactNode
}

/** What it changes, and the exact text that it would write. */
function Facts({ row: { target, preview, tone }, id, children }: FactsProps) {
  // The wrapper is drawn even when it is empty, while target and preview each appear only if
  // present. Children come last, within the element that carries the id, so the note of an open
  // offer is read as part of its description.
  return (
    <div id={id}>
      {target && (
        <p className="chat-offer__target">
          <span>Thread</span> <strong dir="auto">{target}</strong>
        </p>
      )}
      {preview && (
        <div className="chat-offer__preview">
          <span>{preview.label}</span>
          <p data-tone={tone} dir="auto">
            {preview.body}
          </p>
        </div>
      )}
      {children}
    </div>
  )
}
