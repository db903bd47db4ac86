import { dueDay } from '@tolvane/core/days.ts'
import { MailRepo } from '@tolvane/core/repos/mail/mail.ts'
import type { TaskRow } from '@tolvane/core/repos/tasks/task-item.ts'
import { TaskRepo } from '@tolvane/core/repos/tasks/tasks.ts'
import type { CreateTaskRequest } from '#shared/views/tasks.ts'
import {
  ACTION_ADD_TASK_NOTE,
  ACTION_COMPLETE_TASK,
  ACTION_CREATE_TASK,
  ACTION_EDIT_TASK_DETAILS,
  ACTION_REASSIGN_TASK,
  ACTION_REOPEN_TASK,
  ACTION_RESCHEDULE_TASK,
} from './action-types.ts'
import { type ActionDeps, recordAction, type UserAction } from './record-action.ts'

// What the user does to a task. Neither its thread nor the mailbox is touched.

export interface TaskActionResult {
  /** False when the task is gone. */
  readonly found: boolean
  readonly changed: boolean
  /** One sentence for whoever asked. */
  readonly summary: string
  /** The journal entry, when something changed. */
  readonly actionId?: string
}

/** Gives the journal entry, or null when the task has no title, or its thread is gone. */
export function createTask(deps: ActionDeps, request: CreateTaskRequest): string | null {
  const title = request.title.trim()
  const threadId = request.threadId?.trim() || null
  const owner = request.owner?.trim() || undefined
  const dueAt = request.dueAt?.trim() || undefined
  return deps.db.transaction(() => {
    if (title === '' || (threadId !== null && !new MailRepo(deps.db).accountIdForThread(threadId))) return null
    const taskId = new TaskRepo(deps.db).create({ title, threadId, owner, dueAt, details: request.details })
    return recordAction(
      deps,
      { targetKind: 'task', targetId: taskId },
      {
        type: ACTION_CREATE_TASK,
        summary: owner ? `Added "${title}" for ${owner}` : `Added "${title}"`,
        payload: { threadId, title, owner, dueAt },
        inverse: { taskId },
      },
    )
  })()
}

export function completeTaskAction(deps: ActionDeps, taskId: string): TaskActionResult {
  return changeTask(deps, taskId, (tasks, { title }) => {
    const before = tasks.complete(taskId)
    if (!before) return 'Already marked done — nothing changed.'
    return {
      type: ACTION_COMPLETE_TASK,
      summary: `Completed "${title}"`,
      payload: before,
      inverse: { taskId, ...before },
      reply: `Marked "${title}" done.`,
    }
  })
}

export function reopenTaskAction(deps: ActionDeps, taskId: string): TaskActionResult {
  return changeTask(deps, taskId, (tasks, { title }) => {
    const reopened = tasks.reopenForWork(taskId)
    if (!reopened) return 'Already open — nothing changed.'
    return {
      type: ACTION_REOPEN_TASK,
      summary: `Reopened "${title}"`,
      payload: { status: reopened.status },
      inverse: { taskId, completedAt: reopened.previousCompletedAt },
      reply: `Reopened "${title}".`,
    }
  })
}

/** Without an owner the task is the user's own. */
export function setTaskOwnerAction(deps: ActionDeps, taskId: string, newOwner?: string): TaskActionResult {
  const owner = newOwner?.trim() || null
  return changeTask(deps, taskId, (tasks, { title, owner: previousOwner, status: previousStatus }) => {
    if (owner === previousOwner) {
      return owner === null ? 'Already yours — nothing changed.' : `Already assigned to ${owner} — nothing changed.`
    }
    tasks.setOwner(taskId, owner)
    return {
      type: ACTION_REASSIGN_TASK,
      summary: owner === null ? `Took "${title}" back` : `Handed "${title}" to ${owner}`,
      payload: { owner, previousOwner },
      inverse: { taskId, previousOwner, previousStatus },
      reply: `Assigned to ${owner ?? 'you'}.`,
    }
  })
}

/** Without a due date there is none any more. A day or a time, kept as it is given. */
export function setTaskDueAction(deps: ActionDeps, taskId: string, newDue?: string): TaskActionResult {
  const dueAt = newDue?.trim() || null
  const day = dueAt && (dueDay(dueAt) ?? dueAt) // the one under which every list has it
  return changeTask(deps, taskId, (tasks, { title, due_at: previousDueAt }) => {
    if (dueAt === previousDueAt) {
      return day === null ? 'Already has no due date — nothing changed.' : `Already due ${day} — nothing changed.`
    }
    tasks.setDue(taskId, dueAt)
    return {
      type: ACTION_RESCHEDULE_TASK,
      summary: day === null ? `Cleared the due date on "${title}"` : `Moved "${title}" to ${day}`,
      payload: { dueAt, previousDueAt },
      inverse: { taskId, previousDueAt },
      reply: day === null ? 'Due date cleared.' : `Due ${day}.`,
    }
  })
}

export function setTaskDetailsAction(deps: ActionDeps, taskId: string, newDetails?: string): TaskActionResult {
  const details = newDetails?.trim() || null
  return changeTask(deps, taskId, (tasks, { title, details: previousDetails }) => {
    if (details === previousDetails) return 'Those working details are already saved — nothing changed.'
    tasks.setDetails(taskId, details)
    const verb = details === null ? 'Cleared' : 'Updated'
    return {
      type: ACTION_EDIT_TASK_DETAILS,
      summary: `${verb} the details for "${title}"`,
      payload: { details, previousDetails },
      inverse: { taskId, previousDetails },
      reply: `Working details ${verb.toLowerCase()}.`,
    }
  })
}

export function addTaskNoteAction(deps: ActionDeps, taskId: string, body: string): TaskActionResult {
  return changeTask(deps, taskId, (tasks, { title }) => {
    const note = tasks.addNote(taskId, body)
    if (!note) return 'That note is empty — nothing changed.'
    const noteId = note.id
    return {
      type: ACTION_ADD_TASK_NOTE,
      summary: `Added a note to "${title}"`,
      payload: { noteId },
      inverse: { noteId },
      reply: 'Progress note added.',
    }
  })
}

/** `change` gives what it did, or says why there was nothing to do. */
function changeTask(
  deps: ActionDeps,
  taskId: string,
  change: (tasks: TaskRepo, task: TaskRow) => (UserAction & { readonly reply: string }) | string,
): TaskActionResult {
  const tasks = new TaskRepo(deps.db)
  return deps.db.transaction((): TaskActionResult => {
    const task = tasks.byId(taskId)
    if (!task) return { found: false, changed: false, summary: 'That task is no longer here.' }
    const done = change(tasks, task)
    if (typeof done === 'string') return { found: true, changed: false, summary: done }
    const { reply, ...action } = done
    const actionId = recordAction(deps, { targetKind: 'task', targetId: taskId }, action)
    return { found: true, changed: true, summary: reply, actionId }
  })()
}
