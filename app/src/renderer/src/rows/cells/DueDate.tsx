import { deadlineEnd, formatDeadline } from '../../components/deadline.ts'
import { Deadline } from './Deadline.tsx'

export interface DueDateProps {
  /** In front of the date, such as "by". */
  readonly word: string
  /** As an agent wrote it down. One that names no day, such as "soon", says nothing here. */
  readonly deadline: string | null | undefined
  readonly now: Date
}

export function DueDate({ word, deadline, now }: DueDateProps) {
  if (!deadline || !deadlineEnd(deadline)) return null
  return (
    <Deadline at={deadline} now={now}>
      {word} {formatDeadline(deadline, now)}
    </Deadline>
  )
}
