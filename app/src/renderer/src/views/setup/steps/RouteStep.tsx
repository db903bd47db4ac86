import type { ReactNode } from 'react'
import type { ProviderRoute } from '#shared/views/model-routes.ts'
import { Button } from '../../../components/Button.tsx'
import { CodexSignIn } from '../../../components/settings/CodexSignIn.tsx'
import { CODEX_KEEPS_NOTHING, MODEL_ACCESS } from '../../../components/settings/model-access.ts'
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
  const waiting = routes?.find(({ available }) => !available)
  const canConnect = signedIn && waiting !== undefined && PROVIDERS[waiting.target] === 'Codex'
  const hasDetails = signedIn || aiReady
  return (
    <Step
      number={3}
      state={progress.steps.route}
      title={titleOf(routes, waiting)}
      detail={detailOf(progress, routes, waiting)}
      note={`${MODEL_ACCESS} The encrypted mail database stays on this PC. ${CODEX_KEEPS_NOTHING} Mailbox sending is a separate manual action after you review a Composer draft, when the provider supports it.`}
      problem={problem}
      stacked={canConnect}
      action={
        <>
          {canConnect && <CodexSignIn isConnecting={isConnecting} onConnect={onConnect} />}
          {hasDetails && <Button onClick={onOpenConnections}>Connection details</Button>}
        </>
      }
    />
  )
}

/** Whom the user signs in to for a route. Where Jev assists, Codex does the rest. */
const PROVIDERS: Readonly<Record<ProviderRoute['target'], string>> = {
  'codex-cli': 'Codex',
  'jev-hybrid': 'Codex',
  'claude-cli': 'Claude Code',
  api: 'the Anthropic API',
}

/** `waiting` is the first route that isn't ready. */
function titleOf(routes: readonly ProviderRoute[] | undefined, waiting: ProviderRoute | undefined): string {
  if (!routes) return 'AI providers'
  return waiting ? `Connect ${PROVIDERS[waiting.target]}` : 'AI providers are ready'
}

function detailOf(
  { signedIn }: SetupProgress,
  routes: readonly ProviderRoute[] | undefined,
  waiting: ProviderRoute | undefined,
): string {
  if (!signedIn) {
    return 'Connect the mailbox in step 2 first. The disclosure below explains exactly what Codex processes before you connect it.'
  }
  if (!routes) return 'Checking the Codex CLI and its saved ChatGPT sign-in…'
  if (waiting) {
    return (
      waiting.reason ||
      'Codex is not ready yet. Connect opens its browser sign-in; TolvaneMail never sees your password.'
    )
  }
  const codex = routes.find(({ target }) => target === 'codex-cli')
  return `${routes.length} agent stages use the providers listed in Connections. ${codex?.detail || 'The CLI and sign-in are ready.'}`
}
