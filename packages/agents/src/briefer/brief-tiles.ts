import { localDay, startOfDay } from '@tolvane/core/days.ts'
import type { QueueRow, TriageRepo } from '@tolvane/core/repos/agents/triage.ts'

/** A number on the brief, and where a press on it leads. */
export interface BriefTile {
  readonly label: string
  readonly value: number
  /** Describes the tile's own number. */
  readonly note: string
  readonly queue: 'all' | 'needs_decision' | 'needs_reply' | 'waiting'
  /** Wins over `queue`. */
  readonly view?: 'drafts'
}

/** A thread to decide first. */
export interface BriefCard {
  readonly threadId: string
  readonly subject: string
  readonly from: string
  readonly urgencyScore: number
  readonly reasoning: string
  readonly deadlineAt?: string
  /** So that nobody closes what has come in since. */
  readonly lastMessageAt?: string
}

export const DECISIONS_TILE = 'Needs decision'

const MAX_CARDS = 8
const MAX_DECISIONS = 6

/** What was written under the number of decisions. */
export interface DecisionsNote {
  readonly note: string
  /** How many there were then. Absent: it has just been written. */
  readonly value?: number
}

/** Counted now. A written note stays until the decisions are more or fewer than it speaks of. */
export function briefTiles(
  triage: TriageRepo,
  { live, approved }: { readonly live: number; readonly approved: number },
  now: Date,
  written?: DecisionsNote,
): BriefTile[] {
  const today = localDay(now)
  const midnight = startOfDay(today).toISOString()
  const counts = triage.counts(today)
  const hasNote = written && (written.value ?? counts.needs_decision) === counts.needs_decision
  const datedDecisions = triage.details('needs_decision', midnight, today).withDeadline
  const quietReplies = triage.details('needs_reply', midnight, today).quiet
  const datedWaiting = triage.details('waiting', midnight, today).withDeadline
  return [
    {
      label: DECISIONS_TILE,
      queue: 'needs_decision',
      value: counts.needs_decision,
      note: hasNote
        ? written.note
        : tileNote(counts.needs_decision, datedDecisions, {
            zero: 'nothing to decide',
            some: `${datedDecisions} with a deadline`,
            none: 'none with a stated deadline',
          }),
    },
    {
      label: 'Needs reply',
      queue: 'needs_reply',
      value: counts.needs_reply,
      note: tileNote(counts.needs_reply, quietReplies, {
        zero: 'nothing to answer',
        some: `${quietReplies} waiting since yesterday`,
        none: 'all arrived today',
      }),
    },
    {
      label: 'Waiting on others',
      queue: 'waiting',
      value: counts.waiting,
      note: tileNote(counts.waiting, datedWaiting, {
        zero: 'nothing outstanding',
        some: `${datedWaiting} with a date to chase`,
        none: 'none with a stated deadline',
      }),
    },
    {
      label: 'Held for you',
      queue: 'all',
      value: counts.held,
      note: counts.held > 0 ? 'could not classify confidently' : 'nothing ambiguous',
    },
    {
      label: 'Drafts ready',
      queue: 'all',
      view: 'drafts',
      value: live,
      note: tileNote(live, approved, {
        zero: 'nothing drafted',
        some: `${approved} approved and waiting`,
        none: 'none approved yet',
      }),
    },
  ]
}

/** Decisions first. Held threads take the room that is left. */
export function briefCards(queue: readonly QueueRow[], decisions: readonly QueueRow[]): BriefCard[] {
  return [...decisions.slice(0, MAX_DECISIONS), ...queue.filter(({ held }) => held)].slice(0, MAX_CARDS).map(toCard)
}

function tileNote(count: number, matching: number, words: { zero: string; some: string; none: string }): string {
  if (count === 0) return words.zero
  return matching > 0 ? words.some : words.none
}

function toCard({
  threadId,
  subject,
  fromName,
  fromAddress,
  urgencyScore,
  reasoning,
  deadlineAt,
  lastMessageAt,
}: QueueRow): BriefCard {
  return {
    threadId,
    subject: subject || '(no subject)',
    from: fromName || fromAddress || 'unknown sender',
    urgencyScore,
    reasoning: reasoning ?? '',
    ...(deadlineAt && { deadlineAt }),
    ...(lastMessageAt && { lastMessageAt }),
  }
}
