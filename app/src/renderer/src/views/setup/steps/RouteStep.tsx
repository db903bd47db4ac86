import type { ReactNode } from 'react'
import type { ProviderRoute } from '#shared/views/model-routes.ts'
import { Button } from '../../../components/Button.tsx'
import { Step } from '../Step.tsx'
import type { SetupProgress } from '../setup-progress.ts'

export interface RouteStepProps {
  readonly progress: SetupProgress
  readonly routes: readonly ProviderRoute[] | undefined
  readonly isConnecting: boolean
  readonly problem: ReactNode
  readonly onConnect: () => void
  readonly onOpenConnections: () => void
}

export function RouteStep({ progress, routes, isConnecting, problem, onConnect, onOpenConnections }: RouteStepProps) {
  const { aiReady, signedIn } = progress
  const canConnect = signedIn && routes !== undefined && !aiReady
  const hasDetails = signedIn || aiReady
  return (
    <Step
      number={3}
      state={progress.steps.route}
      title={titleOf(progress, routes)}
      detail={detailOf(progress, routes)}
      note="With the default route, a thread’s messages — subject, sender and body — are sent to the Codex CLI on this machine, which sends them to OpenAI under your own ChatGPT subscription. Other configured Claude/API routes send their context to Anthropic. The encrypted mail database stays on this PC. Codex runs in ephemeral mode, so TolvaneMail does not add plaintext Codex session files here. Mailbox sending is a separate manual action after you review a Composer draft, when the provider supports it."
      problem={problem}
      stacked={canConnect}
      action={
        <>
          {canConnect && (
            <Button tone="primary" disabled={isConnecting} focusableWhenDisabled onClick={onConnect}>
              {isConnecting ? 'Waiting for browser…' : 'Connect Codex'}
            </Button>
          )}
          {hasDetails && <Button onClick={onOpenConnections}>Connection details</Button>}
        </>
      }
    />
  )
}

/** Whether Codex has to be connected is known only once the routes are. */
function titleOf({ aiReady }: SetupProgress, routes: readonly ProviderRoute[] | undefined): string {
  if (!routes) return 'AI providers'
  return aiReady ? 'AI providers are ready' : 'Connect Codex'
}

function detailOf({ signedIn, aiReady }: SetupProgress, routes: readonly ProviderRoute[] | undefined): string {
  if (!signedIn) {
    return 'Connect the mailbox in step 2 first. The disclosure below explains exactly what Codex processes before you connect it.'
  }
  if (!routes) return 'Checking the Codex CLI and its saved ChatGPT sign-in…'
  const codex = routes.find(({ target }) => target === 'codex-cli')
  if (aiReady) {
    return `${routes.length} agent stages use the providers listed in Connections. ${codex?.detail || 'The CLI and sign-in are ready.'}`
  }
  return (
    codex?.reason || 'Codex is not ready yet. Connect opens its browser sign-in; TolvaneMail never sees your password.'
  )
}
