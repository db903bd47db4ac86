import type { DrafterOutcome, ReviewOutcome } from '#shared/views/agent-runs.ts'
import type { StoreStatus } from '#shared/views/status.ts'
import type { TriageCounts } from '#shared/views/triage.ts'
import { plural } from '../../components/plural.ts'
import { passMeta, STOPPED_EARLY } from '../../window/agent-runs/pass-meta.ts'
import type { TriageTab } from './triage-tabs.ts'

// What the screen says about the queue as a whole.

export const TAB_LABEL: Readonly<Record<TriageTab, string>> = {
  all: 'All',
  needs_decision: 'Needs decision',
  needs_reply: 'Needs reply',
  waiting: 'Waiting on others',
  fyi: 'FYI',
}

interface EmptyWords {
  readonly title: string
  readonly detail: string
}

export const EMPTY_BY_TAB: Readonly<Record<TriageTab, EmptyWords>> = {
  all: {
    title: 'Triage is clear',
    detail: 'Every mirrored thread in the current review window has been classified.',
  },
  needs_decision: {
    title: 'No decisions need you',
    detail: 'No reviewed thread currently needs a decision from you.',
  },
  needs_reply: {
    title: 'No replies need you',
    detail: 'No reviewed thread currently needs a reply from you.',
  },
  waiting: {
    title: 'Nothing is waiting on others',
    detail: 'No active reviewed thread is currently assigned to someone else.',
  },
  fyi: {
    title: 'No FYI threads',
    detail: 'The Reviewer has not filed any current thread as FYI.',
  },
}

export interface TriageEmptyCopy extends EmptyWords {
  /** Threads wait for the Reviewer. */
  readonly canReview: boolean
}

/** Why the queue is empty, and what would fill it. */
export function triageEmptyState(
  tab: TriageTab,
  { accountCount, messageCount, unreviewed }: Pick<StoreStatus, 'accountCount' | 'messageCount' | 'unreviewed'>,
): TriageEmptyCopy {
  if (accountCount === 0) {
    return {
      title: 'No mailbox connected',
      detail: 'Connect a mailbox in First-run setup, then synced mail will appear here.',
      canReview: false,
    }
  }
  if (messageCount === 0) {
    return {
      title: 'Waiting for the first mail sync',
      detail: 'Your mailbox is connected. Triage will fill in after its first messages arrive.',
      canReview: false,
    }
  }
  const empty = EMPTY_BY_TAB[tab]
  if (unreviewed === 0) return { ...empty, canReview: false }
  const work = newThreads(unreviewed)
  if (tab === 'all') {
    const detail = `${work} ${unreviewed === 1 ? 'has' : 'have'} not been classified yet.`
    return { title: 'New mail is ready to review', detail, canReview: true }
  }
  const detail = `${empty.detail} ${work} ${unreviewed === 1 ? 'is' : 'are'} still ready to review.`
  return { title: empty.title, detail, canReview: true }
}

/** "1 new thread", "1,200 new threads". */
export function newThreads(count: number): string {
  return `${count.toLocaleString()} new thread${count === 1 ? '' : 's'}`
}

export function triageTotal(tab: TriageTab | undefined, counts: TriageCounts | undefined): number {
  return tab && counts ? counts[tab] : 0
}

/** The rows that only the All tab has, so that nobody misses them in the others. */
export function tabNote(counts: TriageCounts | undefined): string | undefined {
  const parts = [
    counts && counts.held > 0 && `${counts.held} held for you`,
    counts && counts.untracked > 0 && `${counts.untracked} untracked`,
  ]
  return parts.filter(Boolean).join(' · ') || undefined
}

export function strandedDrafts(count: number): string {
  const who = count === 1 ? 'One draft is on a thread that' : `${count} drafts are on threads that`
  return `${who} this queue does not show — unclassified, snoozed or hidden. They are in Drafts.`
}

export function reviewReport({ reviewed, held, ...pass }: ReviewOutcome): string {
  const heldNote = held > 0 ? `, held ${held} for you` : ''
  return `Reviewed ${plural(reviewed, 'thread')}${heldNote}${passMeta(pass)}`
}

/** Also says how many threads got none: an agent that writes nothing would else seem broken. */
export function draftReport({ drafted, scanned, skipped, limitReached, ...pass }: DrafterOutcome): string {
  const replies = drafted === 1 ? 'reply' : 'replies'
  const skippedNote = skipped > 0 ? `, wrote none for ${skipped}` : ''
  const meta = `${passMeta({ ...pass, limitReached: false })} · nothing sent${limitReached ? STOPPED_EARLY : ''}`
  return `Drafted ${drafted} ${replies} from ${plural(scanned, 'thread')}${skippedNote}${meta}`
}
