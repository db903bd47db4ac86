import { type RefObject, useRef } from 'react'
import type { ComposeDraftView } from '#shared/views/compose.ts'
import type { AddressView } from '#shared/views/values.ts'
import { formatWhen } from '../../../components/format-when.ts'
import { unsentReason } from '../../../compose/rules/send-status.ts'
import { useFocusHome } from '../pane/use-focus-home.ts'
import './DraftList.css'

export interface DraftListProps {
  readonly drafts: readonly ComposeDraftView[]
  readonly onOpen: (draft: ComposeDraftView) => void
  /** Has the focus when the last draft goes. */
  readonly home: RefObject<HTMLElement | null>
}

/** What was begun here and not sent, the latest change first. */
export function DraftList({ drafts, onOpen, home }: DraftListProps) {
  const list = useRef<HTMLUListElement>(null)
  useFocusHome(() => list.current?.querySelector('button') ?? home.current, String(drafts.length))
  if (drafts.length === 0) return <p className="draft-list__empty">No TolvaneMail drafts.</p>
  return (
    <ul ref={list} className="draft-list">
      {drafts.map((draft) => (
        <li key={draft.id}>
          <button type="button" className="draft-list__draft" data-draft-id={draft.id} onClick={() => onOpen(draft)}>
            <strong dir="auto">{draft.subject || '(no subject)'}</strong>
            <span>
              {addressTextForList(draft.to) || 'No recipients'} · {formatWhen(draft.updatedAt)}
            </span>
            {draft.lastError && (
              <span className="draft-list__failure" title={draft.lastError} data-state={draft.state}>
                {unsentReason(draft)}
              </span>
            )}
          </button>
        </li>
      ))}
    </ul>
  )
}

function addressTextForList(addresses: readonly AddressView[]): string {
  return addresses
    .map(({ address, name }) => address || name)
    .filter(Boolean)
    .join(', ')
}
