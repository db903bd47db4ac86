/*
 * Lays out a conversation from top to bottom: a loading line or an invitation, the stored turns,
 * the question now being answered, a note on dropped suggestions and the latest problem. It keeps
 * no state of its own: what is shown comes from the conversation state, and the scroll position is
 * left to the LogEnd that is handed in. Decisions are built once per render from the conversation
 * and passed down to the turns, while suggested and restored questions go back up through the two
 * callbacks.
 */
import { Late } from '../../components/Late.tsx'
import { type ChatDraft, isSameQuestion, questionOf } from '../conversation/chat-draft.ts'
import type { ChatScope } from '../conversation/chat-scope.ts'
import type { Conversation, ConversationState } from '../conversation/conversation.ts'
import { decisions } from '../proposals/decide.ts'
import { EmptyConversation } from './EmptyConversation.tsx'
import { Problem } from './Problem.tsx'
import { Question, Turn } from './Turn.tsx'
import type { LogEnd } from './use-log-end.ts'
import './ChatLog.css'

export interface ChatLogProps {
  readonly scope: ChatScope
  readonly conversation: Conversation
  readonly state: ConversationState
  readonly end: LogEnd
  /** For one of the first questions that are suggested. */
  readonly onSuggest: (question: string) => void
  /** For a question that has no answer. */
  readonly onRestore: (question: ChatDraft) => void
}

/** What was asked and answered, then what is being asked, then what went wrong. */
export function ChatLog({ scope, conversation, state, end, onSuggest, onRestore }: ChatLogProps) {
  const { turns, history, asking, queue, dropped, action } = state
  // Wider than aria-busy below, which follows the question alone: a running action also holds back
  // the buttons in the turns.
  const busy = asking !== null || action !== null
  const decide = decisions(conversation)
  // Waits for 'read', so the invitation doesn't flash up while the history loads, nor stand there
  // when loading has failed.
  const isEmpty = turns.length === 0 && !asking && history === 'read'
  // The question being answered may still be in the queue and must not count as waiting: a queue
  // of three that holds it shows '2 queued'.
  const waiting = queue.filter(({ id }) => id !== asking?.id).length
  const note = droppedNote(dropped)
  // A failed answer is retried with the turn right before it. The first turn looks up index -1,
  // which is undefined in an array, and where no question is found the result is falsy, so Turn
  // draws no retry button.
  const retryOf = (place: number) => {
    const question = questionOf(turns[place - 1])
    return question && (() => onRestore(question))
  }
  return (
    <div
      ref={end.log}
      className="chat-log"
      role="log"
      aria-label="Conversation with Vesk"
      aria-busy={asking !== null}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls by keys
      tabIndex={0}
      onScroll={end.onScroll}
    >
      {history === 'loading' && turns.length === 0 && (
        <Late>
          <p className="chat-log__line">Loading conversation…</p>
        </Late>
      )}
      {isEmpty && <EmptyConversation scope={scope} onSuggest={onSuggest} />}
      {turns.map((turn, place) => (
        <Turn key={turn.id} {...{ turn, busy, state, decide }} onRetry={retryOf(place)} />
      ))}
      {asking && !isSameQuestion(asking, questionOf(turns.at(-1))) && (
        <Question body={asking.body} refs={asking.refs} />
      )}
      {asking && (
        <p className="chat-log__line chat-log__thinking">
          <span className="chat-log__dots" aria-hidden="true">
            <i />
            <i />
            <i />
          </span>
          <strong>Vesk is thinking</strong> <span>You can queue a follow-up below.</span>
          {waiting > 0 && <span className="chat-log__waiting">{waiting} queued</span>}
        </p>
      )}
      {note && <p className="chat-log__line">{note}</p>}
      <Problem conversation={conversation} state={state} onRestore={onRestore} />
    </div>
  )
}

/** The kinds themselves say nothing to the user. */
function droppedNote({ length }: readonly string[]): string {
  // The empty string is falsy, so the log leaves out the whole paragraph.
  if (length === 0) return ''
  return `It suggested ${length === 1 ? 'something' : `${length} things`} this app has no way to do.`
}
