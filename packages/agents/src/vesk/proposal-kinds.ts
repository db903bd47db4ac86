import type { TriageCategory } from '@tolvane/core/repos/agents/classification.ts'
import type { MemoryCategory, MemoryConfidence } from '@tolvane/core/repos/agents/memory.ts'

/** What Vesk can offer to change. Each kind has its arguments, which `argsFor` reads, and somebody who carries it out. */
export const PROPOSAL_KINDS = [
  'remember_rule',
  'remember_fact',
  'refile',
  'hide',
  'snooze',
  'complete',
  'mark_unread',
  'new_task',
  'draft_reply',
  'find_tasks',
  'update_task_details',
  'add_task_note',
  'set_task_owner',
  'set_task_due',
  'complete_task',
  'reopen_task',
] as const

export type ProposalKind = (typeof PROPOSAL_KINDS)[number]

/** What an offer of each kind says of its change. Null clears something. It is stored, so the names have to last. */
export interface ProposalArgs {
  readonly remember_rule: { text: string }
  readonly remember_fact: { statement: string; category: MemoryCategory; confidence: MemoryConfidence }
  readonly refile: { category: TriageCategory; reason: string }
  readonly hide: NoArgs
  readonly snooze: { until: (typeof SNOOZE_DAYS)[number] }
  readonly complete: NoArgs
  readonly mark_unread: NoArgs
  readonly new_task: { title: string; owner?: string; dueAt?: string }
  readonly draft_reply: { instructions?: string }
  readonly find_tasks: NoArgs
  readonly update_task_details: { details: string | null }
  readonly add_task_note: { body: string }
  readonly set_task_owner: { owner: string | null }
  readonly set_task_due: { dueAt: string | null }
  readonly complete_task: NoArgs
  readonly reopen_task: NoArgs
}

type NoArgs = Readonly<Record<string, never>>

export const NEEDS_THREAD: ReadonlySet<ProposalKind> = new Set([
  'refile',
  'hide',
  'snooze',
  'complete',
  'mark_unread',
  'new_task',
  'draft_reply',
  'find_tasks',
])

/** They change the task that the conversation is about. */
export const NEEDS_TASK: ReadonlySet<ProposalKind> = new Set([
  'update_task_details',
  'add_task_note',
  'set_task_owner',
  'set_task_due',
  'complete_task',
  'reopen_task',
])

export const SNOOZE_DAYS = ['tomorrow', 'next-week'] as const
