import { type ReactNode, useEffect, useEffectEvent, useState } from 'react'
import type { AgentConfig } from '#shared/views/agents.ts'
import type { TaskDetailView } from '#shared/views/tasks.ts'
import type { OpenThread } from '../../thread-window/use-thread-modal.tsx'
import type { ChatFocusRequest } from '../../window/chat-focus-request.ts'
import { TaskWorkspace } from './TaskWorkspace.tsx'

export interface TaskWorkspaceOptions {
  /** Undefined until they are known. */
  readonly agents: readonly AgentConfig[] | undefined
  /** A task to open again: the chat about it has been closed. */
  readonly returnToTask: TaskReturn | undefined
  /** The task is open, and doesn't come again. */
  readonly onTaskReturned: () => void
  /** Something was written. */
  readonly onChanged: () => void
  /** The workspace has gone: the task's mail is to take its place. */
  readonly onOpenThread: (thread: OpenThread, taskId: string) => void
  readonly onAskVesk: (request: ChatFocusRequest) => void
}

export interface TaskReturn {
  readonly id: string
  readonly key: number
}

export interface TaskWorkspaceAccess {
  readonly open: (taskId: string) => void
  /** For the screen to place, wherever it likes. */
  readonly workspace: ReactNode
}

/** The one task that is open over a screen. */
export function useTaskWorkspace(options: TaskWorkspaceOptions): TaskWorkspaceAccess {
  const { agents, returnToTask, onTaskReturned, onChanged, onOpenThread, onAskVesk } = options
  const [taskId, open] = useState<string | null>(null)
  const bringBack = useEffectEvent((task: TaskReturn) => {
    open(task.id)
    onTaskReturned()
  })
  useEffect(() => {
    if (returnToTask) bringBack(returnToTask)
  }, [returnToTask])

  const close = () => open(null)
  const workspace = taskId !== null && (
    <TaskWorkspace
      key={taskId}
      taskId={taskId}
      canAskVesk={agents?.find(({ id }) => id === 'vesk')?.enabled !== false}
      onClose={close}
      onChanged={onChanged}
      onOpenThread={(task) => {
        close()
        const thread = threadOf(task)
        if (thread) onOpenThread(thread, taskId)
      }}
      onAskVesk={(request) => {
        close()
        onAskVesk(request)
      }}
    />
  )
  return { open, workspace }
}

/** The mail that a task comes from, as the reader opens it. */
export function threadOf({
  threadId,
  threadSubject,
  title,
  from,
}: Pick<TaskDetailView, 'threadId' | 'threadSubject' | 'title' | 'from'>): OpenThread | null {
  return threadId === null ? null : { threadId, subject: threadSubject ?? title, meta: from ?? undefined }
}
