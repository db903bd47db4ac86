/*
 * Picks what the accounts card shows about the mailbox: a note while the connection is being read,
 * the way to setup, a keychain warning, the connected mailbox, or a sign-in row for each provider
 * that could be used. Mailbox tests these cases in that order, so the later ones can count on the
 * earlier conditions being met. The rows share one action state, so a sign-in that runs in one of
 * them disables the sign-in buttons in the others.
 */
import { color } from '@tolvane/ui/color.ts'
import type { ConnectionStatus, MailProvider } from '#shared/views/connection.ts'
import { Button } from '../../../components/Button.tsx'
import { Late } from '../../../components/Late.tsx'
import type { Attempt } from '../../../hooks/use-problem.ts'
import type { Navigate } from '../../../window/view-ids.ts'
import { SettingsCard } from '../parts/SettingsCard.tsx'
import { ConnectedMailbox, syncStanding } from './ConnectedMailbox.tsx'
import { NotConfigured } from './NotConfigured.tsx'
import { SignInRow } from './SignInRow.tsx'
import { useMailboxAction } from './use-mailbox-action.ts'

export interface AccountsCardProps {
  readonly connection: ConnectionStatus | undefined
  /** Mail sets the agents to work, so they have to know for whom before any comes. */
  readonly isProfileDone: boolean
  readonly attempt: Attempt
  readonly onRefresh: () => Promise<void>
  readonly onNavigate: Navigate<'setup'>
}

/** The mailbox that is connected, or those that could be. */
export function AccountsCard(props: AccountsCardProps) {
  return (
    <SettingsCard title="Accounts" standing={props.connection && standingOf(props.connection)}>
      <Mailbox {...props} />
    </SettingsCard>
  )
}

function Mailbox({ connection, isProfileDone, attempt, onRefresh, onNavigate }: AccountsCardProps) {
  // Called before the early returns, as React needs the same hooks in the same order at each
  // render. A sign-in runs under its provider's name, which is how a row tells its own wait from
  // another's.
  const action = useMailboxAction<'sync' | 'disconnect' | MailProvider>(attempt, onRefresh)
  const openSetup = () => onNavigate('setup')
  if (!connection) return <Late>Reading how your mailbox is connected…</Late>

  const { account, provider, sync, canSignIn, envPath } = connection
  const registered = registeredWith(connection)
  // A mailbox that came with a backup is there before this machine has any ids.
  const canConnect = account ? registered.includes(provider ?? 'microsoft') : registered.length > 0
  // A connected account needs the ids of its own provider: an Outlook account where just Google is
  // registered gives ['google'].includes('microsoft'), which is false, and ends here. An account
  // without a provider counts as 'microsoft'.
  if (!canConnect) return <NotConfigured envPath={envPath} onOpenSetup={openSetup} />
  if (!canSignIn) return <NoKeychain />
  // Without an account, two registered providers already have a row each, so the button would add
  // nothing; with one, it is the way to the other.
  const mayWantAnother = account ? sync.requiresReconnect : registered.length === 1
  return (
    <>
      {account ? (
        <ConnectedMailbox provider={provider ?? 'microsoft'} email={account.email} sync={sync} action={action} />
      ) : (
        registered.map((wanted) => (
          <SignInRow
            key={wanted}
            provider={wanted}
            action={action}
            onCompleteSetup={isProfileDone ? null : openSetup}
          />
        ))
      )}
      {mayWantAnother && (
        <div className="settings-card__actions">
          <Button onClick={openSetup}>Choose another mailbox</Button>
        </div>
      )}
    </>
  )
}

function standingOf({ account, sync }: ConnectionStatus): string {
  return account ? syncStanding(sync) : color.waiting
}

/** Only where this application is known can the user sign in. */
function registeredWith({ missingConfig, missingGoogleConfig }: ConnectionStatus): readonly MailProvider[] {
  const missing = { microsoft: missingConfig, google: missingGoogleConfig }
  // An empty list of missing values means registered. With nothing missing for Microsoft and one
  // value missing for Google the result is ['microsoft'].
  return (['microsoft', 'google'] as const).filter((provider) => missing[provider].length === 0)
}

function NoKeychain() {
  return (
    <p className="settings-card__warning">
      This machine has no OS keychain, so a refresh token cannot be stored safely and sign-in is unavailable. macOS and
      Windows both have one; on Linux, run a secret-service provider such as gnome-keyring.
    </p>
  )
}
