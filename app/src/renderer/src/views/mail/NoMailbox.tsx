/*
 * Renders what `Inbox` shows in place of the workspace when a known connection has no account: a
 * title, an explanation, and a button that hands the next step to `onConnect`.
 */
import { Button } from '../../components/Button.tsx'
import { EmptyState } from '../../components/EmptyState.tsx'
import { ViewHeader } from '../../components/ViewHeader.tsx'
import './NoMailbox.css'

export function NoMailbox({ onConnect }: { readonly onConnect: () => void }) {
  return (
    <div className="no-mailbox">
      <ViewHeader title="Inbox" />
      <EmptyState
        title="Connect Gmail or Outlook in Connections to browse and manage mail."
        action={
          <Button tone="primary" onClick={onConnect}>
            Open Connections
          </Button>
        }
      />
    </div>
  )
}
