import type { MouseEvent } from 'react'
import type { DraftView } from '#shared/views/drafts.ts'
import type { TriageRow } from '#shared/views/triage.ts'
import { AgentNote } from '../../../rows/cells/AgentNote.tsx'
import { SenderTile } from '../../../rows/cells/SenderTile.tsx'
import { StateChip } from '../../../rows/cells/StateChip.tsx'
import type { SpineNodeKey } from '../spine.ts'
import { agentFacts } from './agent-facts.ts'
import { DueBy, Urgency, When } from './timed-cells.tsx'
import './heads.css'

export interface HeadProps {
  readonly item: TriageRow
  readonly node: SpineNodeKey
  readonly drafts: readonly DraftView[]
  readonly selected: boolean
  readonly onToggleSelected: () => void
  readonly readerOpen: boolean
  readonly onToggleReader: () => void
}

/** Of a card: all that says why the thread comes first. */
export function RoomyHead(props: HeadProps) {
  const { item, node, drafts, readerOpen } = props
  return (
    <>
      <div className="triage-head">
        <Tick {...props} />
        <div className="triage-head__copy">
          <Subject {...props} />
          <div className="triage-head__facts">
            <SenderTile name={item.fromName} address={item.fromAddress} inline emphasis />
            <AgentNote facts={agentFacts(item, drafts)} inline />
          </div>
          <Urgency item={item} node={node} />
        </div>
        {item.held && <StateChip state="held" />}
        {item.safety && <StateChip state="safety" />}
        <DueBy deadline={item.deadlineAt} />
      </div>
      {item.reasoning && (
        <p
          className="triage-reasoning selectable"
          data-whole={readerOpen}
          title={readerOpen ? undefined : item.reasoning}
          dir="auto"
        >
          {item.reasoning}
        </p>
      )}
    </>
  )
}

/** Two lines. What has no room stands in the reader, and on the card when the thread climbs. */
export function DenseHead(props: HeadProps) {
  const { item } = props
  return (
    <>
      <div className="triage-head">
        <Tick {...props} />
        <Subject {...props} />
        {item.safety && <StateChip state="safety" />}
        <DueBy deadline={item.deadlineAt} />
      </div>
      <div className="triage-head__line">
        <SenderTile name={item.fromName} address={item.fromAddress} inline initials={false} />
        {item.lastMessageAt && (
          <>
            <Sep />
            <When at={item.lastMessageAt} />
          </>
        )}
        {item.reasoning && (
          <span className="triage-head__why" title={item.reasoning}>
            <Sep /> <bdi className="selectable">{item.reasoning}</bdi>
          </span>
        )}
      </div>
    </>
  )
}

export function Sep() {
  return (
    <span className="triage-sep" aria-hidden="true">
      ·
    </span>
  )
}

function Tick({ item, selected, onToggleSelected }: HeadProps) {
  return (
    <input
      type="checkbox"
      className="triage-tick"
      aria-label={`Select ${item.subject || 'this thread'}`}
      checked={selected}
      onChange={onToggleSelected}
      onClick={leaveToRow}
    />
  )
}

/** Whoever ticks with the mouse goes on with the row's keys. The box would keep them to itself. */
function leaveToRow(event: MouseEvent<HTMLElement>): void {
  if (event.detail > 0) event.currentTarget.closest<HTMLElement>('.triage-row')?.focus({ preventScroll: true })
}

function Subject({ item, readerOpen, onToggleReader }: HeadProps) {
  return (
    <button
      type="button"
      className="triage-subject"
      aria-expanded={readerOpen}
      title={readerOpen ? 'Hide the messages' : 'Read the messages in this thread'}
      onClick={onToggleReader}
    >
      <bdi>{item.subject || '(no subject)'}</bdi>
    </button>
  )
}
