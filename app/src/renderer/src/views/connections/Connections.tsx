import { useRef } from 'react'
import { signatureAccountKey } from '#shared/compose/signature-card.ts'
import type { ConnectionStatus } from '#shared/views/connection.ts'
import type { AppInfo, StoreStatus } from '#shared/views/status.ts'
import type { UpdateState } from '#shared/views/updates.ts'
import { Button } from '../../components/Button.tsx'
import { ErrorNote } from '../../components/notes/ErrorNote.tsx'
import { profileDone } from '../../components/settings/profile-done.ts'
import { ViewHeader } from '../../components/ViewHeader.tsx'
import { useDoubleClicks } from '../../hooks/use-double-clicks.ts'
import { useKeptFocus } from '../../hooks/use-kept-focus.ts'
import { useLoaded } from '../../hooks/use-loaded.ts'
import { useProblem } from '../../hooks/use-problem.ts'
import { failureMessage } from '../../ipc-error-message.ts'
import type { Navigate } from '../../window/view-ids.ts'
import { AccountsCard } from './accounts/AccountsCard.tsx'
import { FoldersCard } from './accounts/FoldersCard.tsx'
import { RemoteNotifications } from './alerts/RemoteNotifications.tsx'
import { BoundariesCard } from './BoundariesCard.tsx'
import { MachineCard } from './MachineCard.tsx'
import { ProviderRoutes } from './models/ProviderRoutes.tsx'
import { NotificationsCard } from './NotificationsCard.tsx'
import { ProfileCard } from './ProfileCard.tsx'
import { CardIndex } from './parts/CardIndex.tsx'
import { SidebarCard } from './SidebarCard.tsx'
import { SignatureSettings } from './signature/SignatureSettings.tsx'
import { SoftwareUpdates } from './updates/SoftwareUpdates.tsx'
import './Connections.css'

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

/** All that the workspace is connected to, and how it behaves on this machine: a card for each subject. */
export function Connections(props: ConnectionsProps) {
  const { status, info, connection, focusSignatureRequest, onLayoutChange, onRefresh, onNavigate } = props
  const { message, clear, attempt } = useProblem()
  const notifications = useLoaded('notifications', () => window.tolvane.notifications())
  const profile = useLoaded('profile', () => window.tolvane.profile())
  const whole = useRef<HTMLDivElement>(null)
  useKeptFocus(whole) // much of what is pressed here goes when it has done its work

  const { account, provider, sync } = connection ?? {}
  const problem =
    message ||
    (notifications.message && failureMessage('Could not load notification settings', notifications.message)) ||
    (profile.message && failureMessage('Could not load the work profile', profile.message))
  const retry = () => {
    clear()
    notifications.reload()
    profile.reload()
    onRefresh()
  }
  return (
    <div ref={whole} className="connections" {...useDoubleClicks()}>
      <ViewHeader
        title="Connections"
        meta={sync?.intervalMs ? `pull every ${sync.intervalMs / 60_000} min` : undefined}
      />
      <CardIndex>
        {problem && (
          <ErrorNote stays>
            {problem} <Button onClick={retry}>Retry loading settings</Button>
          </ErrorNote>
        )}
        {sync?.lastError && <ErrorNote>{sync.lastError}</ErrorNote>}
        <p className="connections__introduction">
          Disconnect stops synchronization and removes the saved sign-in grant from this device; it does not erase the
          local mail database or revoke consent in your provider account.
        </p>
        <div className="connections__cards">
          <AccountsCard
            connection={connection}
            isProfileDone={profileDone(profile.value)}
            attempt={attempt}
            onRefresh={onRefresh}
            onNavigate={onNavigate}
          />
          {account && connection && connection.folders.length > 0 && (
            <FoldersCard key={account.email} folders={connection.folders} attempt={attempt} onRefresh={onRefresh} />
          )}
          {account && (
            <SignatureSettings
              key={signatureAccountKey(provider, account.email)}
              provider={provider}
              email={account.email}
              focusRequest={focusSignatureRequest}
            />
          )}
          {profile.value && <ProfileCard profile={profile.value} attempt={attempt} onSaved={profile.take} />}
          <ProviderRoutes />
          {notifications.value && (
            <>
              <NotificationsCard settings={notifications.value} attempt={attempt} onSaved={notifications.take} />
              <RemoteNotifications settings={notifications.value} onSettingsChange={notifications.take} />
            </>
          )}
          <MachineCard status={status} info={info} attempt={attempt} onOpenWhatsNew={props.onOpenWhatsNew}>
            <SoftwareUpdates
              update={props.update}
              installedVersion={info?.version}
              error={props.updateActionError}
              installing={props.updateInstalling}
              preparingRestart={props.updatePreparing}
              onChange={props.onUpdateChange}
              onDownload={props.onDownloadUpdate}
              onCancel={props.onCancelUpdate}
              onInstall={props.onInstallUpdate}
              focusRequest={props.focusUpdateRequest}
            />
          </MachineCard>
          <SidebarCard attempt={attempt} onLayoutChange={onLayoutChange} />
          <BoundariesCard connection={connection} />
        </div>
      </CardIndex>
    </div>
  )
}
