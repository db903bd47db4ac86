/*
 * Turns a task's details into the texts that the chat shows, with a wording for each value that is
 * missing.
 */
import { dueText } from '@tolvane/core/days.ts'
import type { TaskDetailView } from '#shared/views/tasks.ts'

/** What the chat shows of the task that it is about. */
export interface TaskContext {
  readonly title: string
  readonly source: string
  readonly status: string
  readonly owner: string
  readonly due: string
  readonly details: string
  readonly noteCount: number
}

export function taskChatContext(task: TaskDetailView): TaskContext {
  const { title, threadId, threadSubject, status, completedAt, owner, dueAt, details, notes } = task
  return {
    title,
    source: threadId === null ? 'Personal task · no linked email' : `Email · ${threadSubject || '(no subject)'}`,
    status: completedAt === null ? status.replaceAll('_', ' ') : 'Done',
    owner: owner ?? 'You',
    due: dueText(dueAt) || 'No due date',
    details: details ?? 'No working details yet.',
    noteCount: notes.length,
  }
}
