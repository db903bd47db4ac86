import type { TaskStatus } from '#shared/views/tasks.ts'
import type { PillProps } from '../../../components/Pill.tsx'

interface StatusWords extends Pick<PillProps, 'tone'> {
  readonly label: string
  /** For a word that doesn't explain itself. */
  readonly note?: string
}

export const STATUS: Readonly<Record<TaskStatus, StatusWords>> = {
  open: { label: 'open' },
  assigned: { label: 'assigned' },
  draft_ready: {
    label: 'draft ready',
    tone: 'accent',
    note: 'A reply is written and waiting for your approval.',
  },
  needs_decision: { label: 'needs decision', tone: 'decision' },
  nudge_queued: {
    label: 'nudge queued',
    tone: 'waiting',
    note: 'The Chaser has written a follow-up and it is waiting for your approval — open the thread to read it. Nothing is sent from anywhere.',
  },
  done: { label: 'done' },
}
