/*
 * Announces the current problem as an alert and picks one way on: reload a history that failed, or
 * get a refused question back. The draft is read from the store under the conversation's key, so
 * the offer changes as soon as the question is in the composer.
 */
import { Button } from '../../components/Button.tsx'
import { type ChatDraft, isSameQuestion, useChatDraft } from '../conversation/chat-draft.ts'
import type { Conversation, ConversationState } from '../conversation/conversation.ts'
import { Failure } from './Failure.tsx'

export interface ProblemProps {
  readonly conversation: Conversation
  readonly state: ConversationState
  readonly onRestore: (question: ChatDraft) => void
}

/** The latest of what went wrong, with the way on. */
export function Problem({ conversation, state, onRestore }: ProblemProps) {
  // A failed history comes first, even if a question was refused too. With neither, the sentence
  // stands alone.
  const { problem, history, refused } = state
  // Must stay above the early return, since hooks have to run in the same order on every render.
  const draft = useChatDraft(conversation.key)
  if (problem === '') return null
  return (
    <div className="chat-log__problem" role="alert">
      <Failure sentence={problem}>
        {history === 'failed' ? (
          <Button onClick={conversation.reload}>Reload conversation</Button>
        ) : refused && isSameQuestion(refused, draft) ? (
          <p>Your question is back in the composer. Edit it or send it again.</p>
        ) : (
          refused && <Button onClick={() => onRestore(refused)}>Restore question</Button>
        )}
      </Failure>
    </div>
  )
}
