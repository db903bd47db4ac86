import type { ProposalArgs, ProposalKind } from '@tolvane/agents/vesk/proposal-kinds.ts'
import { localDay } from '@tolvane/core/days.ts'
import { snoozeDay, TriageRepo } from '@tolvane/core/repos/agents/triage.ts'
import { counted } from '@tolvane/core/text/counted.ts'
import { clipped } from '@tolvane/core/text/text-start.ts'
import { namedTasks } from '#shared/text/named-tasks.ts'
import { rememberFact, writeRule } from '../../actions/memory-actions.ts'
import type { ActionDeps } from '../../actions/record-action.ts'
import {
  addTaskNoteAction,
  completeTaskAction,
  createTask,
  reopenTaskAction,
  setTaskDetailsAction,
  setTaskDueAction,
  setTaskOwnerAction,
} from '../../actions/task-actions.ts'
import {
  completeThread,
  markThreadUnread,
  refileThread,
  setThreadHidden,
  snoozeThread,
  spokenCategory,
} from '../../actions/thread-actions.ts'
import type { AgentRunner } from '../agent-runner.ts'
import { draftReply, extractTasks } from '../named-threads.ts'

/** What came of a proposal. */
export interface Change {
  /** False when all was as proposed already. */
  readonly changed: boolean
  /** One sentence for the user. */
  readonly summary: string
  /** The journal entry, by which the change can be undone. */
  readonly actionId?: string
}

/** These are the work of another agent, which keeps the journal of it. */
export type HandOff = 'draft_reply' | 'find_tasks'

type Verbs = {
  /** The target is the thread or the task that the kind needs. */
  readonly [Kind in Exclude<ProposalKind, HandOff>]: (
    deps: ActionDeps,
    targetId: string,
    args: ProposalArgs[Kind],
  ) => Change
}

/** How each kind of proposal is carried out. To refuse, a verb throws a sentence for the user. */
export const VERBS: Verbs = {
  remember_rule: (deps, _, { text }) => {
    const actionId = writeRule(deps, text || refuse('That rule came through empty.'))
    return changed(actionId, 'Written. Every agent reads it from the next thread on.')
  },
  remember_fact: (deps, _, fact) => {
    if (!fact.statement) refuse('That came through empty.')
    return changed(rememberFact(deps, fact), 'Remembered, and confirmed — you said it.')
  },

  refile: (deps, threadId, args) => {
    const category = spokenCategory(args.category)
    const actionId = refileThread(deps, threadId, args)
    const score = new TriageRepo(deps.db).current(threadId)?.urgency_score
    return changed(actionId, `Filed as ${category}. It keeps its score of ${score}.`, `Already filed as ${category}`)
  },
  hide: (deps, threadId) =>
    changed(setThreadHidden(deps, threadId, true), 'Hidden. Your mailbox is unchanged.', 'Already hidden'),
  snooze: (deps, threadId, { until }) => {
    const day = snoozeDay(until, localDay(new Date()))
    const actionId = snoozeThread(deps, threadId, day) ?? refuse('That thread is no longer here.')
    return changed(actionId, `Put down until ${day}.`)
  },
  complete: (deps, threadId) => changed(completeThread(deps, threadId), 'Marked done.', 'Already done'),
  mark_unread: (deps, threadId) =>
    changed(
      markThreadUnread(deps, threadId, true),
      'Back in bold here. Your mailbox is unchanged.',
      'Already marked unread',
    ),
  new_task: (deps, threadId, task) => {
    // The user's own: no agent has found it.
    const actionId = createTask({ ...deps, agent: 'system' }, { ...task, threadId })
    return changed(actionId ?? refuse('That task came through with no title.'), `Added "${clipped(task.title, 50)}".`)
  },

  update_task_details: (deps, taskId, { details }) => setTaskDetailsAction(deps, taskId, details ?? undefined),
  add_task_note: (deps, taskId, { body }) => addTaskNoteAction(deps, taskId, body),
  set_task_owner: (deps, taskId, { owner }) => setTaskOwnerAction(deps, taskId, owner ?? undefined),
  set_task_due: (deps, taskId, { dueAt }) => setTaskDueAction(deps, taskId, dueAt ?? undefined),
  complete_task: completeTaskAction,
  reopen_task: reopenTaskAction,
}

type HandOffs = {
  readonly [Kind in HandOff]: (runner: AgentRunner, threadId: string, args: ProposalArgs[Kind]) => Promise<Change>
}

export const HAND_OFFS: HandOffs = {
  draft_reply: async (runner, threadId, { instructions }) => {
    const { outcome } = await draftReply(runner, threadId, instructions)
    if (outcome.error) refuse(outcome.error)
    return { changed: true, summary: 'Draft ready on the thread for review. Nothing was sent.' }
  },
  find_tasks: async (runner, threadId) => {
    const { outcome, made, threads } = await extractTasks(runner, threadId)
    // A thread that could not be read may well hold tasks: the proposal has to stay for another try.
    const failure = outcome.error ?? (made === 0 ? outcome.failures?.[0]?.message : undefined)
    if (failure) refuse(failure)
    const standing = threads.flatMap((thread) => thread.standing)
    const already = standing.length > 0 ? ` Already in Tasks: ${namedTasks(standing)}.` : ''
    if (made > 0) return { changed: true, summary: `Found ${counted(made, 'commitment')}.${already}` }
    return { changed: false, summary: already ? `Nothing new in it.${already}` : 'Nothing in it to track.' }
  },
}

/** Without a journal entry it was `already` so. */
function changed(actionId: string | null, summary: string, already = ''): Change {
  return actionId ? { changed: true, summary, actionId } : { changed: false, summary: `${already} — nothing changed.` }
}

/** The user reads the sentence as it stands. */
export function refuse(sentence: string): never {
  throw new Error(sentence)
}
