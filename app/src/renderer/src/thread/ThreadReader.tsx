import { memo } from 'react'
import type { ThreadMessageView } from '#shared/views/mail.ts'
import { Late } from '../components/Late.tsx'
import { useLoaded } from '../hooks/use-loaded.ts'
import { EarlierMessage } from './EarlierMessage.tsx'
import { Message } from './Message.tsx'
import { splitNewest } from './split-newest.ts'
import './ThreadReader.css'

/**
 * The messages of one conversation. It fills the place that it is given, which also scrolls. Drawn again only for another
 * thread: a mail may be large, and the screen around it changes often.
 */
export const ThreadReader = memo(Thread)

function Thread({ threadId }: { readonly threadId: string }) {
  const thread = useLoaded(threadId, () => window.tolvane.threadMessages(threadId))
  if (thread.state === 'failed') {
    return (
      <p className="thread-reader__failure" role="alert">
        Could not read the thread: {thread.message}
      </p>
    )
  }
  if (thread.state === 'loading') {
    return (
      <Late>
        <p className="thread-reader__note">Reading…</p>
      </Late>
    )
  }
  if (thread.value.length === 0) {
    return (
      <p className="thread-reader__note">
        No messages are stored for this thread. It may have been deleted in the mailbox since the last sync.
      </p>
    )
  }
  return <Conversation messages={thread.value} />
}

function Conversation({ messages }: { readonly messages: readonly ThreadMessageView[] }) {
  const { history, newest } = splitNewest(messages)
  return (
    <section className="thread-reader" aria-label="Conversation">
      {history.length > 0 && (
        <header className="thread-reader__head">
          <h2>Conversation</h2>
          <span>{messages.length} messages · oldest to newest</span>
          <span className="thread-reader__hint">Earlier messages open individually</span>
        </header>
      )}
      <ol className="thread-reader__messages">
        {history.map((message) => (
          <li key={message.id}>
            <EarlierMessage message={message} />
          </li>
        ))}
        {newest && (
          <li key={newest.id}>
            <Message message={newest} />
          </li>
        )}
      </ol>
    </section>
  )
}
