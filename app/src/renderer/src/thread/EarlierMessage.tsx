import { type ReactNode, useDeferredValue } from 'react'
import { messageBody } from '#shared/text/message-body.ts'
import type { ThreadMessageView } from '#shared/views/mail.ts'
import { formatWhen } from '../components/format-when.ts'
import { SidebarIcon } from '../components/icons/SidebarIcon.tsx'
import { useLoaded } from '../hooks/use-loaded.ts'
import { Direction } from './Direction.tsx'
import { Disclosure } from './Disclosure.tsx'
import { MessageContent } from './MessageContent.tsx'
import { messageAuthor } from './message-author.ts'
import { oneLine } from './one-line.ts'
import { Reading } from './Reading.tsx'
import './EarlierMessage.css'

export interface EarlierMessageProps {
  readonly message: ThreadMessageView
  readonly threadId: string
  readonly startsOpen: boolean
}

/** A message that the newest one follows: one line until the user opens it. */
export function EarlierMessage({ message, threadId, startsOpen }: EarlierMessageProps) {
  const { fromAddress, isFromMe, receivedAt, hasAttachments } = message
  const summary = (
    <>
      <Direction isMine={isFromMe} />
      <span className="earlier-message__author" title={fromAddress ?? undefined}>
        {messageAuthor(message)}
      </span>
      <time dateTime={receivedAt}>{formatWhen(receivedAt)}</time>
      {hasAttachments && <span>attachment</span>}
      <span className="earlier-message__preview">{previewOf(message)}</span>
      <SidebarIcon name="chevron" size={14} />
    </>
  )
  return (
    <Disclosure className="earlier-message" isMine={isFromMe} startsOpen={startsOpen} summary={summary}>
      {message.isBeginning ? (
        <WholeMessage id={message.id} threadId={threadId} />
      ) : (
        <MessageContent message={message} />
      )}
    </Disclosure>
  )
}

function WholeMessage({ id, threadId }: { readonly id: string; readonly threadId: string }) {
  const message = useLoaded(id, () => window.tolvane.threadMessage(threadId, id))
  const whole = useDeferredValue(message.value) // the window goes on while it is drawn
  if (message.state === 'failed') return <Failure>Could not read the message: {message.message}</Failure>
  if (whole === undefined) return <Reading />
  if (whole === null)
    return <Failure>The message isn’t stored any more. It may have been deleted in the mailbox.</Failure>
  return <MessageContent message={whole} />
}

function Failure({ children }: { readonly children: ReactNode }) {
  return (
    <p className="earlier-message__failure" role="alert">
      {children}
    </p>
  )
}

/** From the beginning of the text: there may be a hundred long messages. */
function previewOf({ bodyText, preview }: ThreadMessageView): ReactNode {
  const { text } = messageBody({ bodyText: bodyText?.slice(0, 5000) ?? null, preview })
  return oneLine(text) || <s>{oneLine(text.replaceAll('~~', ''))}</s> // nothing is left of one that is struck out as a whole
}
