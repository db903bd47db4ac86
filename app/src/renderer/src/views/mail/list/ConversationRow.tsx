/*
 * Draws one conversation of the list as a row with a checkbox, a button that opens it, and its
 * tags. The row keeps no state: selection and check marks come in as props, and what the user does
 * goes out through `actions`. The checkbox stands outside the button, so checking a conversation
 * doesn't open it.
 */
import { memo } from 'react'
import { cleanSnippet } from '#shared/text/snippets.ts'
import type { ConversationView } from '#shared/views/mailbox.ts'
import { SidebarIcon } from '../../../components/icons/SidebarIcon.tsx'
import { rowTags } from './row-tags.ts'
import './ConversationRow.css'

export interface RowActions {
  /**
   * Focus events bubble in React, so this is called when either the checkbox or the button gets
   * the focus.
   */
  readonly focus: (threadId: string) => void
  readonly open: (row: ConversationView) => void
  readonly check: (threadId: string, isChecked: boolean) => void
  readonly drag: (threadId: string, data: DataTransfer) => void
}

export interface ConversationRowProps {
  /**
   * Compared by identity, so a new object with the same contents still draws the row again.
   */
  readonly row: ConversationView
  /** Where in the list it stands, in px. */
  readonly top: number
  /** When the newest message came, as text: it changes with the day, the row doesn't. */
  readonly when: string
  /**
   * Passed on to `rowTags`, which works out the tags from it and the row.
   */
  readonly route: string
  readonly isSelected: boolean
  /**
   * The checkbox follows this value alone: a click is reported, and the mark changes once the
   * owner passes the new value.
   */
  readonly isChecked: boolean
  /** Always the same object. */
  readonly actions: RowActions
}

/** Drawn again only when one of its values changes: the list around it is drawn anew with every scroll. */
export const ConversationRow = memo(Row)

function Row({ row, top, when, route, isSelected, isChecked, actions }: ConversationRowProps) {
  const { threadId, subject, unread } = row
  // An empty name falls back to the address, just as a missing one does. If both are empty, the
  // row and the checkbox's label each put in their own words for an unknown sender.
  const sender = row.senderName || row.senderAddress
  return (
    <article
      className="inbox-conversation"
      style={{ transform: `translateY(${top}px)` }}
      data-selected={isSelected}
      data-unread={unread}
      data-awaiting={row.status === 'awaiting_me'}
      draggable
      onFocus={() => actions.focus(threadId)}
      onDragStart={(event) => actions.drag(threadId, event.dataTransfer)}
    >
      <label className="inbox-conversation__mark">
        <input
          type="checkbox"
          aria-label={`Select ${subject || 'conversation'} from ${sender || 'unknown sender'}`}
          checked={isChecked}
          onChange={(event) => actions.check(threadId, event.target.checked)}
        />
      </label>
      <button
        type="button"
        className="inbox-conversation__open"
        data-thread-id={threadId}
        onClick={() => actions.open(row)}
      >
        {unread && <span className="screen-reader-only">Unread. </span>}
        <span className="inbox-conversation__sender" dir="auto" title={row.senderAddress ?? undefined}>
          {sender || 'Unknown sender'}
        </span>
        <Line row={row} />
        <Tags row={row} route={route} />
        {row.hasAttachments && (
          <span className="inbox-conversation__clip" role="img" aria-label="Has attachments">
            <SidebarIcon name="paperclip" size={14} />
          </span>
        )}
        <time className="inbox-conversation__when" dateTime={row.receivedAt}>
          {when}
        </time>
      </button>
    </article>
  )
}

/** What it is about, for as long as there is room. */
function Line({ row: { subject, messageCount, preview } }: { readonly row: ConversationView }) {
  // A missing preview is treated as empty text. When nothing is left after cleaning, the dash goes
  // too, so the line ends with the subject or the count.
  const snippet = cleanSnippet(preview ?? '')
  return (
    <span className="inbox-conversation__line" dir="auto">
      <span className="inbox-conversation__subject">{subject || '(no subject)'}</span>
      {messageCount > 1 && (
        <>
          {' '}
          <span className="inbox-conversation__count">{messageCount}</span>
        </>
      )}
      {snippet && (
        <>
          {' — '}
          <bdi>{snippet}</bdi>
        </>
      )}
    </span>
  )
}

/**
 * The kind serves as the React key, so a row's tags must each be of a different kind. Without tags
 * there is no wrapper element either.
 */
function Tags({ row, route }: { readonly row: ConversationView; readonly route: string }) {
  const tags = rowTags(row, route)
  if (tags.length === 0) return null
  return (
    <span className="inbox-conversation__tags">
      {tags.map(({ kind, label }) => (
        <span key={kind} className="inbox-conversation__tag" data-kind={kind} title={label}>
          {label}
        </span>
      ))}
    </span>
  )
}
