import type { Navigate } from '../../window/view-ids.ts'
import { NoMailbox } from './NoMailbox.tsx'
import { Workspace, type WorkspaceProps } from './Workspace.tsx'

export interface InboxProps extends WorkspaceProps {
  readonly onNavigate?: Navigate
}

/** The connected mailbox: its folders or labels, the conversations in them, and the reader. */
export function Inbox(props: InboxProps) {
  const { connection, onNavigate } = props
  // While it isn't known, the network may be slow. The mail is here already.
  if (!connection || connection.account) return <Workspace {...props} />
  return <NoMailbox onConnect={() => onNavigate?.('settings')} />
}
