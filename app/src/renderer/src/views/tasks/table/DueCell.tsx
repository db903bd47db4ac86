import { createContext, use } from 'react'
import type { TaskRowView } from '#shared/views/tasks.ts'
import { Deadline } from '../../../rows/cells/Deadline.tsx'
import { dueDate, dueLabel } from '../../../tasks/due-label.ts'

/** The instant that the whole list is drawn for. With each minute only these cells are drawn anew, and not a thousand rows. */
export const Now = createContext(new Date())

export function DueCell({ task: { dueAt, completedAt } }: { readonly task: TaskRowView }) {
  const now = use(Now)
  return (
    <div className="task-row__due">
      <span className="screen-reader-only">Due: </span>
      {dueAt === null || completedAt !== null ? (
        <span className="task-row__past" title={dueAt ?? undefined}>
          {dueDate(dueAt)}
        </span>
      ) : (
        <Deadline at={dueAt} now={now}>
          {dueLabel(dueAt, now).label}
        </Deadline>
      )}
    </div>
  )
}
