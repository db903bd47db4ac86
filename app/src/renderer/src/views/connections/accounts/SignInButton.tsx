import type { MailProvider } from '#shared/views/connection.ts'
import { Button } from '../../../components/Button.tsx'
import { useMailboxSignIn } from '../../../hooks/use-mailbox-sign-in.ts'
import type { MailboxAction } from './use-mailbox-action.ts'

export interface SignInButtonProps<Name extends string> {
  readonly provider: MailProvider
  readonly label: string
  readonly action: MailboxAction<Name | MailProvider>
}

/** Opens the provider's page in the browser, and once more for whoever has closed it. */
export function SignInButton<Name extends string>({ provider, label, action }: SignInButtonProps<Name>) {
  const { running, act } = action
  const signIn = useMailboxSignIn()
  const isWaiting = running === provider
  const startAgain = () => void signIn(provider).catch(() => {}) // the first one waits for it, and says how it went
  return (
    <>
      <Button
        tone="primary"
        disabled={running !== null}
        focusableWhenDisabled
        onClick={() => act(provider, () => signIn(provider))}
      >
        {isWaiting ? 'Waiting for browser…' : label}
      </Button>
      {isWaiting && <Button onClick={startAgain}>Start again</Button>}
    </>
  )
}
