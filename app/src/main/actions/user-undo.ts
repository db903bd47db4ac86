import { VESK_ACTION_MEMORY, VESK_ACTION_RULE } from '@tolvane/agents/vesk/vesk.ts'
import type { Db } from '@tolvane/core/db/store.ts'
import type { Journal } from '@tolvane/core/journal.ts'
import { MemoryRepo } from '@tolvane/core/repos/agents/memory.ts'
import { TriageRepo } from '@tolvane/core/repos/agents/triage.ts'
import { DraftRepo } from '@tolvane/core/repos/compose/drafts.ts'
import type { TaskStatus } from '@tolvane/core/repos/tasks/task-item.ts'
import { TaskRepo } from '@tolvane/core/repos/tasks/tasks.ts'
import {
  ACTION_ADD_TASK_NOTE,
  ACTION_APPROVE_DRAFT,
  ACTION_COMPLETE_TASK,
  ACTION_COMPLETE_THREAD,
  ACTION_CREATE_TASK,
  ACTION_DISCARD_DRAFT,
  ACTION_EDIT_DRAFT,
  ACTION_EDIT_TASK_DETAILS,
  ACTION_HIDE_THREAD,
  ACTION_MARK_UNREAD,
  ACTION_REASSIGN_TASK,
  ACTION_REFILE_THREAD,
  ACTION_REOPEN_TASK,
  ACTION_RESCHEDULE_TASK,
  ACTION_SNOOZE_THREAD,
  type Inverses,
} from './action-types.ts'

type UndoHandlers = { readonly [Type in keyof Inverses]: (inverse: Inverses[Type], actionId: string) => void }

/** Comes before anything the user can do: the journal records no action that it could not undo. */
export function registerUserUndo(journal: Journal, db: Db): void {
  for (const [type, undo] of Object.entries(undoHandlers(journal, db))) {
    // `recordAction` wrote the inverse of this type.
    journal.register(type, ({ action }, inverse) => undo(inverse as never, action.id))
  }
}

/**
 * Each puts back exactly what there was. A draft that has gone out since, or has been replaced, refuses, and so do details
 * that somebody has written on.
 */
function undoHandlers(journal: Journal, db: Db): UndoHandlers {
  const triage = new TriageRepo(db)
  const tasks = new TaskRepo(db)
  const drafts = new DraftRepo(db)
  const memory = new MemoryRepo(db)
  return {
    [ACTION_COMPLETE_THREAD]: ({ threadId, previousStatus }) => {
      if (triage.isCompleted(threadId)) triage.reopen(threadId, previousStatus) // else new mail has filed it anew
    },
    [ACTION_SNOOZE_THREAD]: ({ threadId, previousSnoozedUntil }) => {
      if (triage.isSnoozed(threadId)) triage.setSnooze(threadId, previousSnoozedUntil) // else new mail has brought it back
    },
    [ACTION_HIDE_THREAD]: ({ threadId, previousHiddenAt }) => triage.setHidden(threadId, previousHiddenAt),
    [ACTION_MARK_UNREAD]: ({ threadId, previousMarkedUnreadAt }) =>
      triage.setMarkedUnread(threadId, previousMarkedUnreadAt),

    [ACTION_CREATE_TASK]: ({ taskId }) => tasks.remove(taskId),
    [ACTION_COMPLETE_TASK]: ({ taskId, previousStatus }) => {
      if (tasks.byId(taskId)?.completed_at) tasks.reopen(taskId, previousStatus) // else it is open again already
    },
    [ACTION_REOPEN_TASK]: ({ taskId, completedAt }) => tasks.restoreCompleted(taskId, completedAt),
    [ACTION_REASSIGN_TASK]: ({ taskId, previousOwner, previousStatus }) => {
      tasks.setOwner(taskId, previousOwner)
      const status = tasks.byId(taskId)?.status
      if (changesWithOwner(status) && changesWithOwner(previousStatus)) tasks.setStatus(taskId, previousStatus)
    },
    [ACTION_RESCHEDULE_TASK]: ({ taskId, previousDueAt }) => tasks.setDue(taskId, previousDueAt),
    [ACTION_EDIT_TASK_DETAILS]: ({ taskId, previousDetails }, actionId) => {
      if (journal.isDoneAgain(actionId)) {
        throw new Error('These details were changed again since. Undo the later change first.')
      }
      tasks.setDetails(taskId, previousDetails)
    },
    [ACTION_ADD_TASK_NOTE]: ({ noteId }) => tasks.removeNote(noteId),

    [ACTION_APPROVE_DRAFT]: ({ draftId, previousState }) => drafts.restoreUnsent(draftId, previousState),
    [ACTION_EDIT_DRAFT]: ({ draftId, previousBody, previousState }) =>
      drafts.restore(draftId, previousBody, previousState),
    [ACTION_DISCARD_DRAFT]: ({ draftId, previousState }) => drafts.restoreState(draftId, previousState),

    [VESK_ACTION_RULE]: ({ ruleId }) => memory.deactivateRule(ruleId),
    [VESK_ACTION_MEMORY]: ({ memoryId }) => memory.drop(memoryId),
    [ACTION_REFILE_THREAD]: ({ classificationId }) => triage.unclassify(classificationId),
  }
}

/** Any other status, such as "done", came about in another way, and is not a new owner's to undo. */
function changesWithOwner(status: TaskStatus | undefined): boolean {
  return status === 'open' || status === 'assigned'
}
