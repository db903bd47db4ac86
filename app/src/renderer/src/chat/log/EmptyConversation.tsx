/*
 * Fills an empty log with a heading, a sentence and buttons for first questions. Heading and
 * sentence are chosen here by scope, while the questions come from chatScope; a press hands the
 * question's text to onSuggest and does nothing else. The text is also the React key, so the
 * suggestions of one scope must differ from each other.
 */
import { type ChatScope, chatScope } from '../conversation/chat-scope.ts'
import './EmptyConversation.css'

export interface EmptyConversationProps {
  readonly scope: ChatScope
  readonly onSuggest: (question: string) => void
}

/** What stands where nothing has been asked yet. */
export function EmptyConversation({ scope, onSuggest }: EmptyConversationProps) {
  const { heading, sentence } = invitation(scope)
  return (
    <div className="empty-conversation">
      <p className="empty-conversation__kicker">A little help with your inbox</p>
      <h3>{heading}</h3>
      <p>{sentence}</p>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields */}
      <div className="empty-conversation__starts" role="group" aria-label="Quick starts">
        {chatScope(scope).suggestions.map((question) => (
          <button key={question} type="button" onClick={() => onSuggest(question)}>
            {question}
          </button>
        ))}
      </div>
    </div>
  )
}

/**
 * Goes from the narrowest scope to the widest: a task wins over a thread, even if both are set,
 * and the general words remain for neither. A missing task is undefined but a missing thread is
 * null, so the two tests are not interchangeable.
 */
function invitation({ threadId, taskId }: ChatScope) {
  if (taskId !== undefined) {
    return {
      heading: 'Move this task forward',
      sentence: 'Work the task, then save the useful result back without leaving this conversation.',
    }
  }
  if (threadId !== null) {
    return {
      heading: 'Let’s work through this email',
      sentence: 'Understand this thread, prepare the work, or propose how it should be handled.',
    }
  }
  return {
    heading: 'What can I help with?',
    sentence: 'Make sense of an email, prepare a reply, or remember how you like to work.',
  }
}
