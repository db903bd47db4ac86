import type { TaskDetailView } from '#shared/views/tasks.ts'
import { formatWhen } from '../../components/format-when.ts'
import type { ChatFocusRequest } from '../../window/chat-focus-request.ts'
import { taskChatContext } from '../../window/task-context.ts'

/** One line on where a task came from. */
export function taskOrigin({ threadId, from, createdAt }: TaskDetailView): string {
  const source = threadId === null ? 'personal task' : `from ${from ?? 'email'}`
  return `${source} · created ${formatWhen(createdAt)}`
}

/** What the user asks first. The task itself reaches the assistant as context, never inside the question. */
export function taskHelpQuestion(): string {
  return 'What is the next concrete action, a short plan, and any blocker or decision I should resolve?'
}

export function chatRequest(task: TaskDetailView): ChatFocusRequest {
  return {
    key: `${task.id}-${Date.now()}`,
    taskId: task.id,
    threadId: task.threadId,
    subject: `Task · ${task.title}`,
    initialQuestion: taskHelpQuestion(),
    context: taskChatContext(task),
  }
}
