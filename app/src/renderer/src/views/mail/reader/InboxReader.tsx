import { type KeyboardEvent, type ReactNode, type RefObject, useRef } from 'react'
import type { ConversationView } from '#shared/views/mailbox.ts'
import { formatWhen } from '../../../components/format-when.ts'
import { Pill } from '../../../components/Pill.tsx'
import { ThreadReader, type ThreadReaderProps } from '../../../thread/ThreadReader.tsx'
import { ThreadDock } from '../../../thread-dock/ThreadDock.tsx'
import { isEditable } from '../../../window/commands/focus-facts.ts'
import { ThreadToolbar } from '../toolbar/ThreadToolbar.tsx'
import type { ToolbarGroup } from '../toolbar/toolbar-plan.ts'
import { useScrollMemory } from './use-scroll-memory.ts'
import './InboxReader.css'

export interface InboxReaderProps {
  readonly row: ConversationView
  /** Another number reads its messages again. */
  readonly revision: number
  readonly onRead: ThreadReaderProps['onRead']
  /** See `ThreadDock`. */
  readonly onUnseen: () => void
  /** Its place in the list, from 1. */
  readonly position: number
  readonly total: number
  readonly groups: readonly ToolbarGroup[]
  /** Where each thread was scrolled to. */
  readonly places: Map<string, number>
  readonly scrollRef: RefObject<HTMLElement | null>
  /** What becomes of the user's changes. */
  readonly notes: ReactNode
  /** A draft that the dock opens, and a number for each time that it is asked for. */
  readonly openDraftId?: string
  readonly openDraftKey?: number
  /** A draft was changed. */
  readonly onChanged: () => void
  readonly onBack: () => void
  readonly onStep: (direction: 'next' | 'previous') => void
}

/** The open conversation, in the place of the list. */
export function InboxReader(props: InboxReaderProps) {
  const { row, revision, onRead, position, total, groups, places, scrollRef, notes, onBack, onStep, ...dock } = props
  const column = useRef<HTMLDivElement>(null)
  useScrollMemory(scrollRef, column, row.threadId, places)
  const press = (event: KeyboardEvent) => {
    const meant = meaningOf(event)
    if (!meant) return
    event.preventDefault()
    if (meant === 'back') onBack()
    else onStep(meant)
  }
  return (
    // A press beside a short mail leaves the focus in the reader, for its keys.
    <section className="inbox-reader" aria-label="Conversation reader" tabIndex={-1} onKeyDown={press}>
      <div className="inbox-reader__notes">{notes}</div>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it */}
      <section ref={scrollRef} className="inbox-reader-scroll" tabIndex={0} aria-label="Conversation content">
        <div ref={column} className="inbox-reader-column">
          <header className="inbox-reader__head">
            <div className="inbox-reader__place">
              <button type="button" className="inbox-reader__back" title="Back to the list · Esc" onClick={onBack}>
                ‹ Back
              </button>
              <span>
                {position} of {total.toLocaleString()} · j/k
              </span>
            </div>
            <h1 className="inbox-reader__subject selectable" dir="auto">
              {row.subject || '(no subject)'}
            </h1>
            <Facts row={row} />
            <ThreadToolbar groups={groups} />
          </header>
          <ThreadReader threadId={row.threadId} revision={revision} onRead={onRead} />
        </div>
      </section>
      <ThreadDock {...dock} threadId={row.threadId} showReply={false} home={scrollRef} />
    </section>
  )
}

/** How many messages there are, the thread says: the row counts only those that the list has found. */
function Facts({ row }: { readonly row: ConversationView }) {
  const { senderName, senderAddress, receivedAt, branch, vendor } = row
  return (
    <p className="inbox-reader__facts">
      <span>
        <span title={senderAddress ?? undefined}>{senderName || senderAddress || 'Unknown sender'}</span> ·{' '}
        {formatWhen(receivedAt)}
      </span>
      {branch && <Pill>Branch: {branch}</Pill>}
      {vendor && <Pill>Vendor: {vendor}</Pill>}
    </p>
  )
}

type Meaning = 'back' | 'next' | 'previous'

function meaningOf({ key, target, currentTarget, ctrlKey, metaKey, altKey }: KeyboardEvent): Meaning | null {
  if (isEditable(target) || isAnswering(currentTarget, target)) return null
  if (key === 'Escape') return 'back'
  // On a control it was meant for that, to fold a message for one.
  if (key === 'Backspace') return target instanceof Element && target.closest('button, a, summary') ? null : 'back'
  if (ctrlKey || metaKey || altKey) return null // Ctrl+K is another command
  return key === 'j' ? 'next' : key === 'k' ? 'previous' : null
}

/** The keys are not for the reader then: whoever writes may have the focus in the mail for a moment, and types on. */
function isAnswering(reader: Element, target: EventTarget): boolean {
  const isInDock = target instanceof Element && target.closest('[data-dock-open="true"]') !== null
  return isInDock || reader.querySelector('.composer') !== null
}
