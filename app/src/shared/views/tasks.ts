import type { IsoTime } from './values.ts'

/** "assigned": somebody else owes it. "nudge_queued": a nudge of the Chaser waits for the user. */
export type TaskStatus = 'open' | 'assigned' | 'draft_ready' | 'needs_decision' | 'nudge_queued' | 'done'

export interface TaskRowView {
  readonly id: string
  readonly title: string
  readonly threadId: string | null
  readonly threadSubject: string | null
  readonly sourceMessageId: string | null
  readonly sourcePreview: string | null
  readonly sourceReceivedAt: IsoTime | null
  /** Who the thread is with, which says nothing about who owes the task. */
  readonly from: string | null
  /** Who owes it; null is the user. */
  readonly owner: string | null
  /** A local day or a time, as it was entered. */
  readonly dueAt: string | null
  readonly status: TaskStatus
  readonly createdAt: IsoTime
  readonly completedAt: IsoTime | null
  readonly actionId: string | null
  readonly safety: boolean
  readonly details: string | null
}

export interface TaskDetailView extends TaskRowView {
  /** The oldest first. */
  readonly notes: readonly TaskNoteView[]
}

export interface TaskNoteView {
  readonly id: string
  readonly body: string
  readonly createdAt: IsoTime
}

export interface TaskCountsView {
  readonly mine: number
  readonly delegated: number
  readonly overdue: number
  readonly done: number
  /** `mine` and `delegated` together. */
  readonly open: number
}

export interface CreateTaskRequest {
  readonly threadId?: string
  readonly title: string
  readonly owner?: string
  readonly dueAt?: string
  readonly details?: string
}
