import type { ConnectionStatus } from '#shared/views/connection.ts'
import type { Navigate } from '../../window/view-ids.ts'
import { NoMailbox } from './NoMailbox.tsx'
import { Workspace } from './Workspace.tsx'

export interface InboxProps {
  readonly connection: ConnectionStatus | undefined
  /** Opens on the application's own drafts. */
  readonly initialDrafts?: boolean
  /** A route chosen elsewhere, '' for all mail; undefined lets the view go on with its own. */
  readonly routeFocus?: string
  /** Always the same function. */
  readonly onRouteChange?: (route?: string) => void
  readonly searchRequest?: MailSearchRequest
  /** The request has been taken, and doesn't come again. */
  readonly onSearchTaken?: () => void
  /** Each new number asks once for the focus in the search field. */
  readonly searchFocusRequest?: number
  readonly onSearchFocusHandled?: () => void
  readonly onAskVesk?: (threadId: string, subject: string) => void
  readonly onRefresh?: () => void
  readonly onNavigate?: Navigate
}

export interface MailSearchRequest {
  readonly query: string
  readonly key: number
}

/** The connected mailbox: its folders or labels, the conversations in them, and the reader. */
export function Inbox(props: InboxProps) {
  const { connection, onNavigate } = props
  // While it isn't known, the network may be slow. The mail is here already.
  if (!connection || connection.account) return <Workspace {...props} />
  return <NoMailbox onConnect={() => onNavigate?.('settings')} />
}
