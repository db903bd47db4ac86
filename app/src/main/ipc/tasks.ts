/*
 * Answers the windows' calls about tasks and the calendar. Reads go straight to the repositories,
 * while changes go through the task actions, which write the task and its journal entry. Arguments
 * are narrowed first, and a change answers with the id of its journal entry, which the window can
 * use for Undo, or with null.
 */
import type { TaskCalls, Undoable } from '#shared/bridge.ts'
import type { CreateTaskRequest } from '#shared/views/tasks.ts'
import {
  addTaskNoteAction,
  completeTaskAction,
  createTask,
  reopenTaskAction,
  setTaskDetailsAction,
  setTaskDueAction,
  setTaskOwnerAction,
  type TaskActionResult,
} from '../actions/task-actions.ts'
import type { Services } from '../boot.ts'
import { asChoice, asFields, asId, asText, refuse } from './arguments.ts'
import { clampLimit } from './bounds.ts'
import { validateCalendarRange } from './calendar-range.ts'
import type { Handlers } from './handlers.ts'

export function taskHandlers({ db, journal, tasks, calendar }: Services): Handlers<TaskCalls> {
  // What the user does by hand is recorded under 'system', which keeps it apart from what an agent
  // did.
  const user = { db, journal, agent: 'system' } as const
  return {
    tasks: (group, limit) =>
      tasks.list(asChoice(group, ['delegated', 'overdue', 'done']) ?? 'mine', new Date(), clampLimit(limit, 200)),
    taskCounts: () => tasks.counts(),
    taskDetail: (id) => tasks.detail(asId(id)),
    calendarRange: (request) => calendar.range(validateCalendarRange(request)),

    createTask: (request) => createTask(user, asTaskRequest(request)),
    completeTask: (id) => undoable(completeTaskAction(user, asId(id))),
    reopenTask: (id) => undoable(reopenTaskAction(user, asId(id))),
    // An owner that is missing or not a text goes on as undefined, which gives the task back to
    // the user.
    setTaskOwner: (id, owner) => undoable(setTaskOwnerAction(user, asId(id), asText(owner))),
    setTaskDue: (id, dueAt) => undoable(setTaskDueAction(user, asId(id), asText(dueAt))),
    setTaskDetails: (id, details) => undoable(setTaskDetailsAction(user, asId(id), asText(details))),
    addTaskNote: (id, body) => undoable(addTaskNoteAction(user, asId(id), asText(body) ?? '')),
  }
}

/**
 * Only a title that is not a text is refused here. A blank one passes, and createTask answers it
 * with null.
 */
function asTaskRequest(value: unknown): CreateTaskRequest {
  const { title, threadId, owner, dueAt, details } = asFields(value)
  return {
    title: asText(title) ?? refuse('A task needs a title.'),
    threadId: asText(threadId),
    owner: asText(owner),
    dueAt: asText(dueAt),
    details: asText(details),
  }
}

/** Null for a task that is gone, too: the screen reads its list anew, and that says it. */
function undoable({ actionId }: TaskActionResult): Undoable {
  return actionId ?? null
}
