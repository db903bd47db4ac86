/*
 * Lays out the small parts of a thread row in labelled groups: senders, thread and draft states,
 * urgency with deadlines, and agent notes. It keeps no state, and its input is literal; the parts
 * that count days get a fixed "now", so their distances don't shift with the real date. The
 * unknown sender and the stale draft stand beside the ordinary ones as edge cases.
 */
import { color } from '@tolvane/ui/color.ts'
import { AgentNote } from '../src/rows/cells/AgentNote.tsx'
import { DraftPill } from '../src/rows/cells/DraftPill.tsx'
import { DueDate } from '../src/rows/cells/DueDate.tsx'
import { SenderTile } from '../src/rows/cells/SenderTile.tsx'
import { StateChip } from '../src/rows/cells/StateChip.tsx'
import { UrgencyMeter } from '../src/rows/cells/UrgencyMeter.tsx'
import { Specimen } from './Specimen.tsx'

/**
 * Months count from zero, so this is 18 August 2026 at nine, local time. Measured from it, the
 * deadlines below lie one day back, on the same day, two days ahead and 22 days ahead.
 */
const NOW = new Date(2026, 7, 18, 9)
const SENDER = { name: 'Ana Keller', address: 'ana@kestrel.example' }

/** What a row about a thread is made of. */
export function RowCells() {
  return (
    <>
      <Specimen name="Senders">
        <SenderTile {...SENDER} />
        <SenderTile {...SENDER} inline emphasis />
        <SenderTile {...SENDER} inline initials={false} />
        <SenderTile name={undefined} address={undefined} />
      </Specimen>
      <Specimen name="States of a thread, and of its drafts">
        {(['awaiting', 'held', 'safety', 'waiting', 'filed', 'done', 'untracked'] as const).map((state) => (
          <StateChip key={state} state={state} />
        ))}
        <DraftPill kind="reply" state="pending" edited={false} />
        <DraftPill kind="reply" state="editing" edited />
        <DraftPill kind="nudge" state="pending" edited={false} />
        <DraftPill kind="reply" state="approved" edited={false} stale />
      </Specimen>
      <Specimen name="Urgency and deadlines">
        <UrgencyMeter tone={color.waiting} score={72} />
        <UrgencyMeter tone={color.decision} from="2026-08-16" to="2026-08-19" now={NOW} />
        {['2026-08-17', '2026-08-18', '2026-08-20T17:00', '2026-09-09'].map((deadline) => (
          <DueDate key={deadline} word="by" deadline={deadline} now={NOW} />
        ))}
      </Specimen>
      <Specimen name="What the agents did">
        <AgentNote facts={['confidence 0.91', 'reply drafted, not sent']} />
      </Specimen>
    </>
  )
}
