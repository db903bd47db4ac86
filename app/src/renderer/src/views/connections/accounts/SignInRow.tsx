/*
 * Draws the row of a provider that is not connected yet. Whether onCompleteSetup is there decides
 * both the text and the button, so the user is led either to setup or to the sign-in, never to
 * both.
 */
import { color } from '@tolvane/ui/color.ts'
import { providerLabel } from '#shared/text/mailbox-labels.ts'
import type { MailProvider } from '#shared/views/connection.ts'
import { Button } from '../../../components/Button.tsx'
import { mailboxPermissionSummary } from '../../../components/settings/mailbox-access.ts'
import { StatusRow } from '../parts/StatusRow.tsx'
import { SignInButton } from './SignInButton.tsx'
import type { MailboxAction } from './use-mailbox-action.ts'

/**
 * Name carries the caller's other action names, 'sync' and 'disconnect' in AccountsCard, so that
 * its action can be passed on to SignInButton with its type intact.
 */
export interface SignInRowProps<Name extends string> {
  readonly provider: MailProvider
  readonly action: MailboxAction<Name | MailProvider>
  /** What has to be done before any sign-in, or null. */
  readonly onCompleteSetup: (() => void) | null
}

/** A mailbox that could be connected. */
export function SignInRow<Name extends string>({ provider, action, onCompleteSetup }: SignInRowProps<Name>) {
  // With null the permission summary stands here, so the user can read it before pressing Connect.
  const lack = onCompleteSetup
    ? 'complete the required work profile before sign-in'
    : mailboxPermissionSummary(provider)
  return (
    <StatusRow color={color.waiting} title={providerLabel(provider)} detail={`not connected · ${lack}`}>
      {onCompleteSetup ? (
        <Button tone="primary" onClick={onCompleteSetup}>
          Complete setup
        </Button>
      ) : (
        <SignInButton provider={provider} label="Connect" action={action} />
      )}
    </StatusRow>
  )
}
