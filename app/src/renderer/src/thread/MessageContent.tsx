import { useRef } from 'react'
import { mailboxLinkLabel } from '#shared/text/mailbox-labels.ts'
import { messageBlocks } from '#shared/text/message-blocks.ts'
import { messageBody } from '#shared/text/message-body.ts'
import type { ThreadMessageView } from '#shared/views/mail.ts'
import { ExternalLink } from '../components/ExternalLink.tsx'
import { Body } from './Body.tsx'
import { Disclosure } from './Disclosure.tsx'
import { ReceivedAttachments } from './ReceivedAttachments.tsx'
import { RichMessage } from './RichMessage.tsx'
import { usePassageHeights } from './use-passage-heights.ts'
import './MessageContent.css'

/** All that a message holds: what it says, what was read from its attachments, and the attachments to save. */
export function MessageContent({ message }: { readonly message: ThreadMessageView }) {
  const { id, isCut, webLink, attachmentText, attachments } = message
  const content = useRef<HTMLDivElement>(null)
  usePassageHeights(content, id)
  return (
    <div ref={content} className="message-content">
      <Words message={message} />
      {isCut && webLink && (
        <p className="message-content__note">
          <ExternalLink href={webLink}>{mailboxLinkLabel(webLink)} →</ExternalLink>
        </p>
      )}
      {attachmentText && (
        <Disclosure className="message-content__extracted" summary="View extracted attachment contents">
          <pre className="selectable">{attachmentText}</pre>
        </Disclosure>
      )}
      {attachments.length > 0 && <ReceivedAttachments messageId={id} attachments={attachments} />}
    </div>
  )
}

function Words({ message }: { readonly message: ThreadMessageView }) {
  if (message.bodyRich && message.bodyRich.blocks.length > 0) {
    return (
      <div className="message-content__words selectable" dir="auto">
        <RichMessage body={message.bodyRich} />
      </div>
    )
  }
  const { text, source } = messageBody(message)
  if (source === 'none') return <p className="message-content__none">{text}</p>
  return (
    <>
      <div className="message-content__words selectable" dir="auto">
        <Body blocks={messageBlocks(text)} />
      </div>
      {source === 'preview' && <p className="message-content__note">Preview only — the full message was not stored.</p>}
    </>
  )
}
