import { mailboxLinkLabel } from '#shared/text/mailbox-labels.ts'
import type { ThreadMessageView } from '#shared/views/mail.ts'
import { ExternalLink } from '../components/ExternalLink.tsx'
import { formatWhen } from '../components/format-when.ts'
import { Direction } from './Direction.tsx'
import { MessageContent } from './MessageContent.tsx'
import { messageAuthor } from './message-author.ts'
import './Message.css'

/** The newest message of a conversation, which is what the user came to read. */
export function Message({ message }: { readonly message: ThreadMessageView }) {
  const { fromAddress, isFromMe, receivedAt, hasAttachments, attachmentText, webLink } = message
  const author = messageAuthor(message)
  return (
    <article className="message" aria-label={`Latest message from ${author}`} data-newest="true">
      <header className="message__head">
        <span className="message__author">{author}</span>
        {fromAddress && fromAddress !== author && <span className="message__address selectable">{fromAddress}</span>}
        <Direction isMine={isFromMe} />
        <span className="message__facts">
          <time dateTime={receivedAt}>{formatWhen(receivedAt)}</time>
          {hasAttachments && <AttachmentNote isRead={Boolean(attachmentText)} />}
          {webLink && (
            <ExternalLink href={webLink} style={{ color: 'inherit', textDecoration: 'none' }}>
              {mailboxLinkLabel(webLink)} →
            </ExternalLink>
          )}
        </span>
      </header>
      <div className="message__body" data-mine={isFromMe}>
        <MessageContent message={message} />
      </div>
    </article>
  )
}

function AttachmentNote({ isRead }: { readonly isRead: boolean }) {
  return isRead ? (
    <span title="Attachment metadata and supported contents were extracted into the encrypted local store.">
      attachments indexed
    </span>
  ) : (
    <span title="This attachment type is not available locally — open it in the mailbox.">has attachments</span>
  )
}
