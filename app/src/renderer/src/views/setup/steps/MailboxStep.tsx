import { Fragment, type ReactNode, useState } from 'react'
import { providerLabel } from '#shared/text/mailbox-labels.ts'
import type { ConnectionStatus, MailProvider } from '#shared/views/connection.ts'
import { Button } from '../../../components/Button.tsx'
import { plural } from '../../../components/plural.ts'
import { mailboxPermissionSummary } from '../../../components/settings/mailbox-access.ts'
import { EntraForm } from '../forms/EntraForm.tsx'
import { GoogleForm } from '../forms/GoogleForm.tsx'
import { ProviderChoice } from '../ProviderChoice.tsx'
import { Step } from '../Step.tsx'
import type { SetupProgress } from '../setup-progress.ts'

export interface MailboxStepProps {
  readonly progress: SetupProgress
  readonly connection: ConnectionStatus | undefined
  readonly provider: MailProvider
  readonly isBusy: boolean
  readonly problem: ReactNode
  readonly onChooseProvider: (provider: MailProvider) => void
  readonly onIdsSaved: () => Promise<void>
  readonly onSignIn: () => void
}

export function MailboxStep(props: MailboxStepProps) {
  const { provider, isBusy, problem, onChooseProvider } = props
  const [wantsToCorrect, setCorrecting] = useState(false)
  const isCorrecting = wantsToCorrect && !props.progress.signedIn // the sign-in may come through meanwhile
  const progress = { ...props.progress, takesIds: props.progress.takesIds || isCorrecting }
  const { profileComplete, signedIn, takesIds } = progress
  const canChoose = profileComplete && !signedIn // also after a disconnect: there is no other way to the other provider
  return (
    <Step
      number={2}
      state={progress.steps.mailbox}
      title={titleOf(progress, provider)}
      above={canChoose && <ProviderChoice chosen={provider} disabled={isBusy} onChoose={onChooseProvider} />}
      detail={detailOf(progress, provider, props.connection)}
      problem={problem}
      stacked={takesIds}
      action={profileComplete && <MailboxAction {...props} {...{ progress, isCorrecting }} onCorrect={setCorrecting} />}
    />
  )
}

interface MailboxActionProps extends MailboxStepProps {
  /** The ids are there, and the user replaces them: a mistyped one shows only when the provider refuses it. */
  readonly isCorrecting: boolean
  readonly onCorrect: (isCorrecting: boolean) => void
}

function MailboxAction({ progress, connection, provider, isBusy, ...props }: MailboxActionProps) {
  const { isCorrecting, onCorrect, onSignIn } = props
  if (progress.takesIds) {
    const onSaved = async () => {
      await props.onIdsSaved()
      onCorrect(false)
      if (isBusy) onSignIn() // the browser shows a page that knows only the old ids
    }
    // With its key it takes over no button of the sign-in: the focus would stay behind its fields.
    return (
      <Fragment key="ids">
        {provider === 'google' ? (
          <GoogleForm onSaved={onSaved} />
        ) : (
          <EntraForm envPath={connection?.envPath ?? ''} onSaved={onSaved} />
        )}
        {isCorrecting && <Button onClick={() => onCorrect(false)}>Keep the ids</Button>}
      </Fragment>
    )
  }
  if (progress.steps.mailbox !== 'current') return null
  const label = progress.requiresReconnect ? `Reconnect ${providerLabel(provider)}` : 'Sign in'
  return (
    <>
      <Button tone="primary" disabled={isBusy} focusableWhenDisabled onClick={onSignIn}>
        {isBusy ? 'Waiting for browser…' : label}
      </Button>
      {isBusy && <Button onClick={onSignIn}>Start again</Button>}
      <Button onClick={() => onCorrect(true)}>Correct the ids</Button>
    </>
  )
}

const MAKER: Record<MailProvider, string> = { microsoft: 'Microsoft', google: 'Google' }

function titleOf({ requiresReconnect, takesIds }: SetupProgress, provider: MailProvider): string {
  if (requiresReconnect) return `Reconnect ${providerLabel(provider)}`
  if (takesIds) return `Register TolvaneMail with ${MAKER[provider]}`
  return `Sign in to ${providerLabel(provider)}`
}

function detailOf(progress: SetupProgress, provider: MailProvider, connection: ConnectionStatus | undefined): string {
  const { profileComplete, requiresReconnect, signedIn, noKeychain, takesIds } = progress
  const address = connection?.account?.email
  if (requiresReconnect) {
    return `${address ?? 'This mailbox'} needs a fresh authorization. Your downloaded mail and settings stay on this device.`
  }
  if (signedIn) {
    const watched = connection?.folders.filter((folder) => folder.watched).length ?? 0
    return `${address} · ${plural(watched, 'folder')} watched`
  }
  if (!profileComplete) {
    return 'Complete and save all four fields in step 1 first. Connecting starts mailbox sync and automatic agent work, so the agents need the right work context before mail arrives.'
  }
  if (noKeychain) return `Unavailable: this machine has no OS keychain to hold the refresh token. ${TO_A_KEYCHAIN}`
  if (takesIds) return REGISTRATION[provider]
  return `Opens your browser to sign in. ${mailboxPermissionSummary(provider)} on your own mailbox.`
}

/** Only Linux can lack one, and the application looks for it at its start alone. */
const TO_A_KEYCHAIN =
  'Unlock yours, or install GNOME Keyring, KWallet or KeePassXC. Then quit TolvaneMail with Ctrl+Q and start it again.'

/** Why a registration of the user's own is needed. */
const REGISTRATION: Record<MailProvider, string> = {
  google:
    'This reaches Gmail through an OAuth client in your own Google Cloud project. gmail.modify permits reading, explicit sending, read state, archive, moves and labels; TolvaneMail does not expose permanent deletion.',
  microsoft:
    'This reaches your mailbox on Microsoft’s servers. The Outlook app on this PC is not involved and does not need to be installed or running. Access goes through a registration in your own Microsoft account, so it stays yours and you can revoke it at any time.',
}
