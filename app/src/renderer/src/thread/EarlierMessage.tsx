import { messageBody } from '#shared/text/message-body.ts'
import type { ThreadMessageView } from '#shared/views/mail.ts'
import { formatWhen } from '../components/format-when.ts'
import { SidebarIcon } from '../components/icons/SidebarIcon.tsx'
import { Direction } from './Direction.tsx'
import { Disclosure } from './Disclosure.tsx'
import { MessageContent } from './MessageContent.tsx'
import { messageAuthor } from './message-author.ts'
import { oneLine } from './one-line.ts'
import './EarlierMessage.css'

/** A message that the newest one follows: one line until the user opens it. */
export function EarlierMessage({ message }: { readonly message: ThreadMessageView }) {
  const { fromAddress, isFromMe, receivedAt, hasAttachments } = message
  const summary = (
    <>
      <Direction isMine={isFromMe} />
      <span className="earlier-message__author" title={fromAddress ?? undefined}>
        {messageAuthor(message)}
      </span>
      <time dateTime={receivedAt}>{formatWhen(receivedAt)}</time>
      {hasAttachments && <span>attachment</span>}
      <span className="earlier-message__preview">{previewFor(message)}</span>
      <SidebarIcon name="chevron" size={14} />
    </>
  )
  return (
    <Disclosure className="earlier-message" isMine={isFromMe} summary={summary}>
      <MessageContent message={message} />
    </Disclosure>
  )
}

function previewFor(message: ThreadMessageView): string {
  return oneLine(messageBody(message).text)
}
