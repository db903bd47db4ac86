/*
 * Lists the waiting questions with their sources, and offers to resume when the queue is paused.
 * It keeps nothing itself: removal goes straight to the conversation, resuming goes to the owner,
 * and the new `state` they lead to redraws the list.
 */
import { Button } from '../../components/Button.tsx'
import { QuietButton } from '../../components/QuietButton.tsx'
import type { Conversation, ConversationState } from '../conversation/conversation.ts'
import { queuedLabel } from '../conversation/queued-questions.ts'
import './QueueList.css'

export interface QueueListProps {
  readonly conversation: Conversation
  readonly state: ConversationState
  readonly onResume: () => void
}

/** The questions that wait, the next one first. */
export function QueueList({ conversation, state, onResume }: QueueListProps) {
  // The question being asked can still be in `queue`. Its Remove button is disabled by comparing
  // ids, but stays focusable so that the keyboard focus isn't lost when its turn comes.
  const { queue, asking, isPaused } = state
  // With nothing waiting, the pause notice and its button aren't drawn either, even if `isPaused`
  // is true.
  if (queue.length === 0) return null
  return (
    <div className="queue-list">
      {isPaused && (
        <div className="queue-list__paused">
          <span role="status">Queue paused after a failed request.</span>
          <Button onClick={onResume}>Resume queue</Button>
        </div>
      )}
      <ol aria-label="Queued commands">
        {queue.map(({ id, body, refs }, place) => (
          <li key={id}>
            <span className="queue-list__place">{place + 1}</span>
            <span className="queue-list__question">
              <span dir="auto">{queuedLabel(body)}</span>
              {refs.length > 0 && <small>Sources: {refs.map(({ subject }) => subject).join(' · ')}</small>}
            </span>
            <QuietButton
              label={`Remove queued command: ${queuedLabel(body, 40)}`}
              disabled={id === asking?.id}
              focusableWhenDisabled
              onClick={() => conversation.remove(id)}
            >
              Remove
            </QuietButton>
          </li>
        ))}
      </ol>
    </div>
  )
}
