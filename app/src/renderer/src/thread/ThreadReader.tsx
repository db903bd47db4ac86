import { memo, useDeferredValue, useState } from 'react'
import type { ThreadMessageView } from '#shared/views/mail.ts'
import { useLoaded } from '../hooks/use-loaded.ts'
import { EarlierMessage } from './EarlierMessage.tsx'
import { Message } from './Message.tsx'
import { Reading } from './Reading.tsx'
import { splitNewest } from './split-newest.ts'
import './ThreadReader.css'

/**
 * The messages of one conversation. It fills the place that it is given, which also scrolls. Drawn again only for another
 * thread: a mail may be large, and the screen around it changes often.
 */
export const ThreadReader = memo(Thread)

export interface ThreadReaderProps {
  readonly threadId: string
  /** Another number reads the messages again. */
  readonly revision?: number
  /** Always the same function. */
  readonly onRead?: (threadId: string, messages: readonly ThreadMessageView[]) => void
}

function Thread({ threadId, revision, onRead }: ThreadReaderProps) {
  const read = async () => {
    const messages = await window.tolvane.threadMessages(threadId)
    onRead?.(threadId, messages)
    return messages
  }
  const thread = useLoaded(threadId, read, revision)
  if (thread.state === 'failed') {
    return (
      <p className="thread-reader__failure" role="alert">
        Could not read the thread: {thread.message}
      </p>
    )
  }
  if (thread.state === 'loading') return <Reading />
  if (thread.value.length === 0) {
    return (
      <p className="thread-reader__note">
        No messages are stored for this thread. It may have been deleted in the mailbox since the last sync.
      </p>
    )
  }
  return <Conversation key={threadId} threadId={threadId} messages={thread.value} />
}

interface ConversationProps {
  readonly threadId: string
  readonly messages: readonly ThreadMessageView[]
}

function Conversation({ threadId, messages: read }: ConversationProps) {
  const last = read.at(-1)?.id
  const [shownLast, setShownLast] = useState([last]) // the user may be reading one when the next comes
  if (!shownLast.includes(last)) setShownLast([...shownLast, last])
  const messages = useDeferredValue(read, null) // a long mail takes seconds to draw, and the window goes on meanwhile
  if (!messages) return <Reading />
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
          <li key={message.id} data-message-id={message.id} data-mine={message.isFromMe}>
            <EarlierMessage message={message} threadId={threadId} startsOpen={shownLast.includes(message.id)} />
          </li>
        ))}
        {newest && (
          <li key={newest.id} data-message-id={newest.id} data-mine={newest.isFromMe}>
            <Message message={newest} />
          </li>
        )}
      </ol>
    </section>
  )
}
