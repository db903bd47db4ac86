/*
 * Shows the connected mailbox as one row, with the sync state turned into a colour and a line of
 * text. The first button reconnects when the sync requires it and otherwise starts a sync; the
 * second disconnects. They share one action, so whichever runs disables both.
 */
import { color } from '@tolvane/ui/color.ts'
import { providerLabel } from '#shared/text/mailbox-labels.ts'
import type { MailProvider, SyncState } from '#shared/views/connection.ts'
import { Button } from '../../../components/Button.tsx'
import { formatWhen } from '../../../components/format-when.ts'
import { StatusRow } from '../parts/StatusRow.tsx'
import { SignInButton } from './SignInButton.tsx'
import type { MailboxAction } from './use-mailbox-action.ts'

export interface ConnectedMailboxProps {
  readonly provider: MailProvider
  readonly email: string
  readonly sync: SyncState
  readonly action: MailboxAction<'sync' | 'disconnect' | MailProvider>
}

export function ConnectedMailbox({ provider, email, sync, action }: ConnectedMailboxProps) {
  const { running, act } = action
  const isBusy = running !== null
  const name = providerLabel(provider)
  return (
    <StatusRow color={syncStanding(sync)} title={`${name} · ${email}`} detail={syncDetail(sync)}>
      {sync.requiresReconnect ? (
        <SignInButton provider={provider} label={`Reconnect ${name}`} action={action} />
      ) : (
        <Button disabled={isBusy} focusableWhenDisabled onClick={() => act('sync', () => window.tolvane.syncNow())}>
          {running === 'sync' ? 'Syncing…' : 'Sync now'}
        </Button>
      )}
      <Button
        tone="danger"
        disabled={isBusy}
        focusableWhenDisabled
        onClick={() => act('disconnect', () => window.tolvane.disconnectOutlook())}
      >
        Disconnect
      </Button>
    </StatusRow>
  )
}

/** The colour that says whether mail comes in. */
export function syncStanding({ requiresReconnect, lastError }: SyncState): string {
  // Either one is enough, so an error colours the row even when no reconnect is required.
  // AccountsCard uses the same function, which keeps the card's colour and the row's alike.
  return requiresReconnect || lastError ? color.decision : color.ok
}

function syncDetail({ requiresReconnect, lastSyncAt, running, progress }: SyncState): string {
  const last = lastSyncAt && formatWhen(lastSyncAt)
  // Tested first, so a needed reconnect hides any progress or last pull that would read as if all
  // were well.
  if (requiresReconnect) {
    const pull = last ? ` · last successful pull ${last}` : ''
    return `reconnect to resume automatic sync${pull} · local mail preserved`
  }
  // With folder Inbox and 1200 messages this reads "syncing Inbox · 1,200 messages so far" in an
  // English locale. A run without progress yet falls through to the lines below.
  if (running && progress) return `syncing ${progress.folder} · ${progress.upserted.toLocaleString()} messages so far`
  if (last) return `last pull ${last}${running ? ' · syncing now' : ''}`
  return 'connected · waiting for first pull'
}
