import { useState } from 'react'
import { plural } from '../../components/plural.ts'
import type { TaskContext } from '../../window/task-context.ts'
import './chat-fold.css'
import './ChatTask.css'

export interface ChatTaskProps {
  readonly task: TaskContext
  /** Nothing has been said about it yet. */
  readonly isNew: boolean
}

/** The task that the conversation is about. Open until there is a conversation to read, or as the user wants it. */
export function ChatTask({ task, isNew }: ChatTaskProps) {
  const [isWanted, setWanted] = useState<boolean>()
  const isOpen = isWanted ?? isNew
  return (
    <details className="chat-fold chat-task" open={isOpen}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it is a button by nature */}
      <summary
        onClick={(event) => {
          event.preventDefault()
          setWanted(!isOpen)
        }}
      >
        Task context
      </summary>
      <div className="selectable">
        <strong dir="auto">{task.title}</strong>
        <p>{task.source}</p>
        <p>{[task.status, task.owner, task.due].join(' · ')}</p>
        <p className="chat-task__details" dir="auto">
          {task.details}
        </p>
        <p>{plural(task.noteCount, 'progress note')} in the task</p>
      </div>
    </details>
  )
}
