import { Button } from '../Button.tsx'

export interface CodexSignInProps {
  readonly isConnecting: boolean
  readonly onConnect: () => void
}

/** Opens Codex's page in the browser, and once more for whoever has closed it. */
export function CodexSignIn({ isConnecting, onConnect }: CodexSignInProps) {
  // The first one waits for it, and says how it went.
  const startAgain = () => void window.tolvane.connectAiProvider('codex-cli', true).catch(() => {})
  return (
    <>
      <Button tone="primary" disabled={isConnecting} focusableWhenDisabled onClick={onConnect}>
        {isConnecting ? 'Waiting for browser…' : 'Connect Codex'}
      </Button>
      {isConnecting && <Button onClick={startAgain}>Start again</Button>}
    </>
  )
}
