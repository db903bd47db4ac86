import type { ChatProposalView } from '#shared/views/chat.ts'
import { type Preview, previewFor } from './preview-for.ts'

export type ChipTone = 'default' | 'accent' | 'danger'

/** An offer as it is drawn. Vesk has written the label; all else that says what it does is the application's. */
export interface ProposalRow
  extends Pick<ChatProposalView, 'id' | 'kind' | 'label' | 'state' | 'result' | 'changed' | 'actionId' | 'undone'> {
  /** What a press begins. */
  readonly cta: string
  /** What else follows from it. */
  readonly note?: string
  readonly tone: ChipTone
  readonly preview?: Preview
  /** May be accepted together with others. */
  readonly batchable: boolean
  /** The thread that it changes. */
  readonly target?: string
  readonly disabled: boolean
}

const ACTION_CUES: Readonly<Record<string, string>> = {
  remember_rule: 'Save rule',
  remember_fact: 'Save fact',
  refile: 'Refile thread',
  hide: 'Hide thread',
  snooze: 'Snooze thread',
  complete: 'Mark done',
  mark_unread: 'Mark unread',
  new_task: 'Create task',
  draft_reply: 'Run Drafter',
  find_tasks: 'Run Tasker',
  update_task_details: 'Replace details',
  add_task_note: 'Add note',
  set_task_owner: 'Change owner',
  set_task_due: 'Change due date',
  complete_task: 'Complete task',
  reopen_task: 'Reopen task',
}

const NOTES: Readonly<Record<string, string>> = {
  remember_rule: 'steers all six agents on every future thread',
  remember_fact: 'agents weigh this; it does not override them',
  hide: 'off your screens; your mailbox is unchanged',
  mark_unread: 'here only — your mailbox is unchanged',
  draft_reply: 'creates a local draft for review; nothing is sent',
  update_task_details: 'replaces the current working details',
  set_task_due: 'changes overdue and Chaser timing',
  complete_task: 'moves this task out of active work',
}

const DANGEROUS: ReadonlySet<string> = new Set(['hide'])
const STANDING: ReadonlySet<string> = new Set(['remember_rule', 'remember_fact'])
/** Each of these deserves a decision of its own. */
const BATCH_BLOCKED: ReadonlySet<string> = new Set([...STANDING, ...DANGEROUS])

/** Of a thread that is done there is nothing of this left to do. */
const NOT_WITH_COMPLETE = ['refile', 'snooze', 'mark_unread', 'draft_reply', 'find_tasks']

export function proposalRows(
  proposals: readonly ChatProposalView[],
  { busy }: { readonly busy: boolean },
): ProposalRow[] {
  return proposals.map(({ args, targetThreadId, targetSubject, ...proposal }) => {
    const { kind, state } = proposal
    return {
      ...proposal,
      cta: ACTION_CUES[kind] ?? 'Apply action',
      note: NOTES[kind],
      tone: DANGEROUS.has(kind) ? 'danger' : STANDING.has(kind) ? 'accent' : 'default',
      preview: previewFor({ kind, args }),
      batchable: !BATCH_BLOCKED.has(kind),
      target: targetSubject ?? targetThreadId,
      disabled: busy || state !== 'offered',
    }
  })
}

/** Whether one press may accept all of them, one after the other. */
export function canApplyTogether(rows: readonly ProposalRow[]): boolean {
  const kinds = new Set(rows.map(({ kind }) => kind))
  if (!rows.every(({ batchable }) => batchable)) return false
  if (kinds.has('complete_task') && kinds.has('reopen_task')) return false
  return !kinds.has('complete') || !NOT_WITH_COMPLETE.some((kind) => kinds.has(kind))
}
