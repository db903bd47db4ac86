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

/** What the chat shows of a task until it has read it itself. */
export interface TaskContext {
  readonly title: string
  readonly source: string
  readonly status: string
  readonly owner: string
  readonly due: string
  readonly details: string
  readonly noteCount: number
}
