/*
 * Lists the drafts in the order they are handed over, without sorting them, or says that there are
 * none. A blank subject, an empty recipient list and a last error each get words of their own.
 */
import type { ComposeDraftView } from '#shared/views/compose.ts'
import type { AddressView } from '#shared/views/values.ts'
import { formatWhen } from '../../components/format-when.ts'
import './DraftList.css'

/** What was begun here and not sent, the latest change first. */
export function DraftList({ drafts }: { readonly drafts: readonly ComposeDraftView[] }) {
  if (drafts.length === 0) return <p className="draft-list__empty">No TolvaneMail drafts.</p>
  return (
    <ul className="draft-list">
      {drafts.map(({ id, subject, to, updatedAt, lastError }) => (
        <li key={id} className="draft-list__draft" data-draft-id={id}>
          <strong dir="auto">{subject || '(no subject)'}</strong>
          <span>
            {addressTextForList(to) || 'No recipients'} · {formatWhen(updatedAt)}
          </span>
          {lastError && (
            <span className="draft-list__failure" title={lastError}>
              Not sent — {lastError}
            </span>
          )}
        </li>
      ))}
    </ul>
  )
}

/**
 * The name stands in just where the address is empty, and an entry with neither is dropped. No
 * addresses give '', which the caller replaces with "No recipients".
 */
function addressTextForList(addresses: readonly AddressView[]): string {
  return addresses
    .map(({ address, name }) => address || name)
    .filter(Boolean)
    .join(', ')
}
