import type { ChatSummaryView } from '#shared/views/chat.ts'
import type { ChatScope } from '../conversation/chat-scope.ts'
import './ChatList.css'

export const LIST_ID = 'vesk-conversations'

/** The conversations that a docked panel can change to. */
export interface Conversations {
  readonly list: readonly ChatSummaryView[]
  /** Without a summary it is the one about nothing in particular. */
  readonly onPick: (summary?: ChatSummaryView) => void
}

export interface ChatListProps {
  readonly conversations: Conversations
  readonly shown: ChatScope
  /** Why none can be chosen now, or ''. */
  readonly refusal: string
  readonly onPick: (summary?: ChatSummaryView) => void
}

export function ChatList({ conversations, shown, refusal, onPick }: ChatListProps) {
  const row = (name: string, offered: number, summary?: ChatSummaryView) => {
    const isShown = (summary?.threadId ?? null) === shown.threadId && summary?.taskId === shown.taskId
    return (
      <li key={summary ? `${summary.taskId} ${summary.threadId}` : 'general'}>
        <button
          type="button"
          aria-current={isShown || undefined}
          title={refusal || undefined}
          disabled={refusal !== ''}
          onClick={() => onPick(summary)}
        >
          <span dir="auto">{name}</span>
          {offered > 0 && <small>{offered} waiting on you</small>}
        </button>
      </li>
    )
  }
  return (
    <ul id={LIST_ID} className="chat-list" aria-label="Conversations">
      {row('General conversation', 0)}
      {conversations.list
        .filter(({ threadId, taskId }) => threadId !== undefined || taskId !== undefined)
        .map((summary) => row(summary.subject || '(no subject)', summary.offered, summary))}
    </ul>
  )
}
