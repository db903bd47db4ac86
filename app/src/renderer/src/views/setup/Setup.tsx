import type { ConnectionStatus } from '#shared/views/connection.ts'
import type { StoreStatus } from '#shared/views/status.ts'
import type { Navigate } from '../../frame/view-ids.ts'
import { EmptyView } from '../EmptyView.tsx'

export interface SetupProps {
  readonly status: StoreStatus | undefined
  readonly connection: ConnectionStatus | undefined
  readonly onRefresh: () => void
  readonly onNavigate: Navigate<'settings' | 'memory' | 'triage'>
}

export function Setup(_: SetupProps) {
  return (
    <EmptyView
      title="First-run setup"
      nothing="TolvaneMail can’t connect to a mailbox yet"
      detail="This is where you will sign in to yours. Until then, feel free to look around."
    />
  )
}
