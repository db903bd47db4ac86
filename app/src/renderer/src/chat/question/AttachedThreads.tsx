/*
 * Draws the threads attached to a question as removable chips, with a count against the limit. It
 * holds no state: a press hands the thread's id to `onRemove`, and the chip goes when the owner
 * passes a shorter list.
 */
import { MAX_CHAT_REFS, type Mentionable } from '../conversation/mentions.ts'
import './AttachedThreads.css'

export interface AttachedThreadsProps {
  readonly threads: readonly Mentionable[]
  readonly onRemove: (threadId: string) => void
}

/** What the question that is being written brings in. */
export function AttachedThreads({ threads, onRemove }: AttachedThreadsProps) {
  // The count goes too, so an empty selection takes up no room above the text.
  if (threads.length === 0) return null
  return (
    <div className="attached-threads">
      {threads.map(({ threadId, subject }) => (
        <span key={threadId} className="attached-threads__thread">
          <span title={subject} dir="auto">
            {subject}
          </span>
          <button
            type="button"
            title="Stop reading this one"
            aria-label={`Stop reading “${subject}”`}
            onClick={() => onRemove(threadId)}
          >
            ✕
          </button>
        </span>
      ))}
      <span className="attached-threads__count">
        {threads.length}/{MAX_CHAT_REFS} sources
      </span>
    </div>
  )
}
