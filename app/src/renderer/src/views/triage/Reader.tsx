import type { TriageRow } from '#shared/views/triage.ts'
import { formatWhen } from '../../components/format-when.ts'
import { ThreadModal } from '../../thread-window/ThreadModal.tsx'

export interface ReaderProps {
  readonly item: TriageRow
  /** The draft that the user has come for. */
  readonly draftId?: string
  readonly onClose: () => void
  readonly onChanged: () => void
}

/** The mail together with what the Reviewer makes of it. */
export function Reader({ item, draftId, onClose, onChanged }: ReaderProps) {
  return (
    <ThreadModal
      threadId={item.threadId}
      listedId={item.latestMessageId}
      subject={item.subject || '(no subject)'}
      meta={metaOf(item)}
      detail={item.reasoning && <p className="selectable">{item.reasoning}</p>}
      openDraftId={draftId}
      onClose={onClose}
      onChanged={onChanged}
    />
  )
}

function metaOf({ fromName, fromAddress, lastMessageAt, messageCount }: TriageRow): string {
  const parts = [
    fromName || fromAddress || 'unknown sender',
    lastMessageAt && formatWhen(lastMessageAt),
    messageCount > 1 && `${messageCount} messages`,
  ]
  return parts.filter(Boolean).join(' · ')
}
