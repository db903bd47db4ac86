import type { TaskContext } from './task-context.ts'

/** Opens the assistant's chat on one piece of work. */
export interface ChatFocusRequest {
  /** Another key is another request, also about the same work. */
  readonly key: string
  /** The task that the conversation belongs to. */
  readonly taskId?: string
  readonly threadId: string | null
  readonly subject: string
  /** Stands in the question box for the user to change. */
  readonly initialQuestion: string
  readonly context?: TaskContext
}
