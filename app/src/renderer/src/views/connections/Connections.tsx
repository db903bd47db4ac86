import type { ConnectionStatus } from '#shared/views/connection.ts'
import type { AppInfo, StoreStatus } from '#shared/views/status.ts'
import type { UpdateState } from '#shared/views/updates.ts'
import type { Navigate } from '../../window/view-ids.ts'
import { Setup } from '../setup/Setup.tsx'

export interface ConnectionsProps {
  readonly status: StoreStatus | undefined
  readonly info: AppInfo | undefined
  readonly connection: ConnectionStatus | undefined
  readonly update: UpdateState | undefined
  /** Why the last action on the update failed, or ''. */
  readonly updateActionError: string
  readonly updatePreparing: boolean
  readonly updateInstalling: boolean
  readonly onUpdateChange: (update: UpdateState) => void
  readonly onDownloadUpdate: () => void
  readonly onCancelUpdate: () => void
  readonly onInstallUpdate: () => void
  /** Each new number brings the software updates into view. */
  readonly focusUpdateRequest: number | undefined
  /** Each new number brings the signature into view. */
  readonly focusSignatureRequest: number | undefined
  /** The sidebar's layout has been reset. */
  readonly onLayoutChange: () => void
  readonly onOpenWhatsNew: () => void
  readonly onRefresh: () => Promise<void>
  readonly onNavigate: Navigate
}

/** Until there is more to manage, what Setup connects is also looked after there. */
export function Connections({ status, connection, onRefresh, onNavigate }: ConnectionsProps) {
  return <Setup status={status} connection={connection} onRefresh={onRefresh} onNavigate={onNavigate} />
}
