import { type ReactNode, useEffect, useEffectEvent, useState } from 'react'
import type { AgentConfig } from '#shared/views/agents.ts'
import type { TaskDetailView } from '#shared/views/tasks.ts'
import { isAgentOn } from '../../agents/is-agent-on.ts'
import { type OpenThread, useThreadModal } from '../../thread-window/use-thread-modal.tsx'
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
  readonly onAskVesk: (request: ChatFocusRequest) => void
}

export interface TaskReturn {
  readonly id: string
  readonly key: number
}

export interface TaskWorkspaceAccess {
  readonly open: (taskId: string) => void
  /** For a mail that is read without its task. */
  readonly openThread: (thread: OpenThread) => void
  /** For the screen to place, wherever it likes. */
  readonly overlays: ReactNode
}

/** The one task that is open over a screen, or the mail that it comes from. Whoever has read that is back at the task. */
export function useTaskWorkspace(options: TaskWorkspaceOptions): TaskWorkspaceAccess {
  const { agents, returnToTask, onTaskReturned, onChanged, onAskVesk } = options
  const [taskId, open] = useState<string | null>(null)
  const bringBack = useEffectEvent((task: TaskReturn) => {
    open(task.id)
    onTaskReturned()
  })
  useEffect(() => {
    if (returnToTask) bringBack(returnToTask)
  }, [returnToTask])

  const [taskBehind, setTaskBehind] = useState<string | null>(null)
  const reader = useThreadModal(onChanged, () => {
    if (taskBehind !== null) open(taskBehind)
    setTaskBehind(null)
  })
  const close = () => open(null)
  const workspace = taskId !== null && (
    <TaskWorkspace
      key={taskId}
      taskId={taskId}
      canAskVesk={isAgentOn(agents, 'vesk')}
      onClose={close}
      onChanged={onChanged}
      onOpenThread={(task) => {
        const thread = threadOf(task)
        if (!thread) return
        close()
        setTaskBehind(taskId)
        reader.open(thread)
      }}
      onAskVesk={(request) => {
        close()
        onAskVesk(request)
      }}
    />
  )
  const overlays = (
    <>
      {reader.modal}
      {workspace}
    </>
  )
  return { open, openThread: reader.open, overlays }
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
