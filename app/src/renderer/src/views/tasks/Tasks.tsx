import type { StoreStatus } from '#shared/views/status.ts'
import type { ChatFocusRequest } from '../../window/chat-focus-request.ts'
import { EmptyView } from '../EmptyView.tsx'

export interface TasksProps {
  readonly status: StoreStatus | undefined
  /** A task to open again: the chat about it has been closed. */
  readonly returnToTask: TaskReturn | undefined
  /** The task is open, and doesn't come again. */
  readonly onTaskReturned: () => void
  readonly onAskVesk: (request: ChatFocusRequest) => void
  readonly onRefresh: () => void
}

export interface TaskReturn {
  readonly id: string
  readonly key: number
}

export function Tasks(_: TasksProps) {
  return (
    <EmptyView
      title="Tasks"
      nothing="No tasks"
      detail="What you owe others, and what others owe you, is kept here with its dates."
    />
  )
}
