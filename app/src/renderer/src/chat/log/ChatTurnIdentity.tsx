/*
 * Heads a turn with its speaker: a plain 'You' for the user, or a badge hidden from screen
 * readers, name and label for the agent.
 */
import './ChatTurnIdentity.css'

/** Who speaks, at the head of a turn. */
export function ChatTurnIdentity({ speaker }: { readonly speaker: 'user' | 'agent' }) {
  if (speaker === 'user') return <header className="chat-user-byline">You</header>
  return (
    <header className="chat-agent-head">
      <span className="chat-agent-head__avatar" aria-hidden="true">
        V
      </span>
      <strong>Vesk</strong>
      <span>AI response</span>
    </header>
  )
}
