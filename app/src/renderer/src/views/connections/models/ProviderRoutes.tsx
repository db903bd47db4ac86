/*
 * Builds the AI provider card from two loaded values, the Jev status and the routes. The status is
 * polled, and a change in it that matters to the routes makes them load again, so the table
 * follows the switches in the Jev section below it. Connecting Codex puts the routes it returns
 * straight into the loaded value. Failures of connecting and of loading share one note with one
 * retry button.
 */
import { color } from '@tolvane/ui/color.ts'
import type { JevStatus } from '#shared/jev.ts'
import { Button } from '../../../components/Button.tsx'
import { Late } from '../../../components/Late.tsx'
import { ErrorNote } from '../../../components/notes/ErrorNote.tsx'
import { useAction } from '../../../hooks/use-action.ts'
import { useLoaded } from '../../../hooks/use-loaded.ts'
import { usePolling } from '../../../hooks/use-polling.ts'
import { useProblem } from '../../../hooks/use-problem.ts'
import { failureMessage } from '../../../ipc-error-message.ts'
import { CardPart, SettingsCard } from '../parts/SettingsCard.tsx'
import { JevConnection } from './JevConnection.tsx'
import { ProviderList } from './ProviderList.tsx'
import { RouteTable } from './RouteTable.tsx'

/**
 * Every 15 seconds, so a change that no click here has caused still reaches the card.
 */
const JEV_POLL_MS = 15_000

/** Which model serves each agent, and whether it can be used now. */
export function ProviderRoutes() {
  const jev = useLoaded('jev', () => window.tolvane.jevStatus())
  usePolling(JEV_POLL_MS, jev.reload)
  // The string from `standing` is the key for loading. Polls that give an equal string leave the
  // routes as they are, so they are not read again every 15 seconds.
  const routes = useLoaded('routes', () => window.tolvane.providerRoutes(), standing(jev.value))
  const { message, clear, attempt } = useProblem()
  const { running, run } = useAction<'connect'>()

  // A failed attempt to connect goes before a failure to load, as there is room for one of them.
  const problem = message || (routes.message && failureMessage('Could not load AI provider routes', routes.message))
  // The reload alone would not remove a message left by connecting, so that is cleared first.
  const retry = () => {
    clear()
    routes.reload()
  }
  // `run` marks the time in which the sign-in is busy, while `attempt` turns a refusal into the
  // message shown above.
  const connectCodex = () =>
    run('connect', () => attempt(async () => routes.take(await window.tolvane.connectAiProvider('codex-cli'))))
  return (
    <SettingsCard
      title="AI provider"
      standing={routes.value && (routes.value.every(({ available }) => available) ? color.ok : color.warn)}
      about="Codex routes use the command-line client on this machine and your ChatGPT subscription. Those calls send the required subject, sender, and message body to OpenAI. Optional Jev classification is configured below; other stages retain their existing routes. Codex passwords and session tokens stay with Codex."
    >
      {routes.state === 'loading' && <Late>Loading routes…</Late>}
      {routes.value && (
        <ProviderList routes={routes.value} isConnecting={running !== null} onConnectCodex={connectCodex} />
      )}
      {problem && (
        <ErrorNote>
          {problem} <Button onClick={retry}>Retry routes</Button>
        </ErrorNote>
      )}
      {routes.value && (
        <>
          <CardPart
            title="Which agent uses which model"
            about="The table shows each stage’s configured route, including optional Jev classification. The right column explains why each stage calls the model; provider problems are shown once above instead of repeated per row."
          >
            <RouteTable routes={routes.value} />
          </CardPart>
          <JevConnection jev={jev} />
        </>
      )}
    </SettingsCard>
  )
}

/** All that changes a route: while it stays the same, nobody has to ask for them again. */
function standing(jev: JevStatus | undefined): string {
  // The defaults make an unread status equal to one with everything off, so the routes are not
  // loaded twice at the start for that case. Switching on the reviewer alone turns "false false
  // false false " into "true false false false "; a null `retryAt` joins as nothing.
  const { review = false, sort = false, verified = false, suspended = false, retryAt = null } = jev ?? {}
  return [review, sort, verified, suspended, retryAt].join(' ')
}
