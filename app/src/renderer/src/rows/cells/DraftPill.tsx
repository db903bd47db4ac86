import { Pill, type PillProps } from '../../components/Pill.tsx'

export interface DraftPillProps {
  readonly kind: 'reply' | 'nudge'
  readonly state: 'pending' | 'editing' | 'approved'
  /** The user has reworded it. */
  readonly edited: boolean
  /** The other side has written since. */
  readonly stale?: boolean
}

/** What draft a thread has, whatever state the thread itself is in. */
export function DraftPill(draft: DraftPillProps) {
  return <Pill tone={toneOf(draft)}>{labelOf(draft)}</Pill>
}

function toneOf({ kind, edited, stale }: DraftPillProps): PillProps['tone'] {
  return stale || edited || kind === 'nudge' ? 'waiting' : 'accent'
}

function labelOf({ kind, state, edited, stale }: DraftPillProps): string {
  if (stale) return 'needs another look'
  if (state === 'approved') return kind === 'nudge' ? 'nudge approved' : 'approved'
  if (edited) return 'edited'
  return kind === 'nudge' ? 'nudge queued' : 'draft ready'
}
