import { VESK_ACTION_MEMORY, VESK_ACTION_RULE } from '@tolvane/agents/vesk/vesk.ts'
import type { ThreadStatus } from '@tolvane/core/repos/agents/classification.ts'
import type { LiveDraftState } from '@tolvane/core/repos/compose/draft-item.ts'
import type { TaskStatus } from '@tolvane/core/repos/tasks/task-item.ts'

// What the journal calls the user's own actions. The agents' work goes by other names, so that a task which the user
// wrote does not count as the Tasker's.

export const ACTION_COMPLETE_THREAD = 'thread.complete'
export const ACTION_SNOOZE_THREAD = 'thread.snooze'
/** Also for showing it again. */
export const ACTION_HIDE_THREAD = 'thread.hide'
/** Also for taking the mark away. */
export const ACTION_MARK_UNREAD = 'thread.mark-unread'
export const ACTION_REFILE_THREAD = 'thread.refile'

export const ACTION_CREATE_TASK = 'task.write'
export const ACTION_COMPLETE_TASK = 'task.complete'
export const ACTION_REOPEN_TASK = 'task.reopen'
export const ACTION_REASSIGN_TASK = 'task.reassign'
export const ACTION_RESCHEDULE_TASK = 'task.reschedule'
export const ACTION_EDIT_TASK_DETAILS = 'task.detail'
export const ACTION_ADD_TASK_NOTE = 'task.note'

export const ACTION_APPROVE_DRAFT = 'draft.approve'
export const ACTION_EDIT_DRAFT = 'draft.edit'
export const ACTION_DISCARD_DRAFT = 'draft.discard'
/** Nothing calls a mail back, so this one can't be undone. */
export const ACTION_SEND_DRAFT = 'draft.send'

/** What an action keeps for its undo; null where there was nothing before. It is stored, so the names have to last. */
export interface Inverses {
  [ACTION_COMPLETE_THREAD]: { threadId: string; previousStatus: ThreadStatus }
  [ACTION_SNOOZE_THREAD]: { threadId: string; previousSnoozedUntil: string | null }
  [ACTION_HIDE_THREAD]: { threadId: string; previousHiddenAt: string | null }
  [ACTION_MARK_UNREAD]: { threadId: string; previousMarkedUnreadAt: string | null }

  [ACTION_CREATE_TASK]: { taskId: string }
  [ACTION_COMPLETE_TASK]: { taskId: string; previousStatus: TaskStatus }
  [ACTION_REOPEN_TASK]: { taskId: string; completedAt: string }
  [ACTION_REASSIGN_TASK]: { taskId: string; previousOwner: string | null; previousStatus: TaskStatus }
  [ACTION_RESCHEDULE_TASK]: { taskId: string; previousDueAt: string | null }
  [ACTION_EDIT_TASK_DETAILS]: { taskId: string; previousDetails: string | null }
  [ACTION_ADD_TASK_NOTE]: { noteId: string }

  [ACTION_APPROVE_DRAFT]: { draftId: string; previousState: LiveDraftState }
  [ACTION_EDIT_DRAFT]: { draftId: string; previousBody: string; previousState: LiveDraftState }
  [ACTION_DISCARD_DRAFT]: { draftId: string; previousState: LiveDraftState }

  // What only the assistant offers.
  [VESK_ACTION_RULE]: { ruleId: string }
  [VESK_ACTION_MEMORY]: { memoryId: string }
  [ACTION_REFILE_THREAD]: { classificationId: string; supersededId: string | null }
}
