import { useState } from 'react'
import type { AgentConfig, Autonomy, AutonomyAvailability } from '#shared/views/agents.ts'
import type { ConnectionStatus, MailProvider } from '#shared/views/connection.ts'
import type { BackfillState } from '#shared/views/memory.ts'
import type { ProviderRoute } from '#shared/views/model-routes.ts'
import type { Profile } from '#shared/views/preferences.ts'
import { useMailboxSignIn } from '../../hooks/use-mailbox-sign-in.ts'
import { failureMessage } from '../../ipc-error-message.ts'
import { useKeptText } from '../../window/kept-text.ts'
import { autonomyFingerprint } from './autonomy-fingerprint.ts'
import { type SetupProgress, type StepName, setupProgress } from './setup-progress.ts'
import { useSetupReads } from './use-setup-reads.ts'

const HISTORY_DEFERRED_KEY = 'tolvanemail.setup.history-deferred.v1'
const AUTONOMY_REVIEW_KEY = 'tolvanemail.setup.autonomy-review.v1'

/** Each part is undefined until it has been read. */
interface Known {
  readonly profile: Profile | undefined
  readonly routes: readonly ProviderRoute[] | undefined
  readonly agents: readonly AgentConfig[] | undefined
  readonly availability: AutonomyAvailability | undefined
  readonly history: BackfillState | undefined
}

export interface SetupState {
  readonly known: Known
  readonly progress: SetupProgress
  /** Of the mailbox that the user is signed in to, else of the one that they want to connect. */
  readonly provider: MailProvider
  readonly historyDeferred: boolean
  readonly autonomyReviewed: boolean
  /** Why something could not be read, or ''. */
  readonly readFailure: string
  /** Of the user's last action. It goes when the next one begins. */
  readonly failure: Failure | null
  /** A sign-in to the mailbox or the reading of the history is on its way. */
  readonly isBusy: boolean
  readonly isConnectingRoute: boolean
  readonly actions: SetupActions
}

export interface Failure {
  readonly at: StepName
  readonly message: string
}

export interface SetupActions {
  readonly retry: () => void
  readonly takeProfile: (stored: Profile) => void
  readonly chooseProvider: (provider: MailProvider) => void
  readonly signIn: () => void
  readonly connectRoute: () => void
  readonly readHistory: (action: HistoryAction) => void
  readonly deferHistory: (isDeferred: boolean) => void
  readonly setAutonomy: (agentId: string, level: Autonomy) => void
  readonly confirmAutonomy: () => void
}

export type HistoryAction = 'start' | 'cancel' | 'resume'

const HISTORY_ACTIONS: Record<HistoryAction, () => Promise<BackfillState>> = {
  start: () => window.tolvane.startBackfill(),
  cancel: () => window.tolvane.cancelBackfill(),
  resume: () => window.tolvane.resumeBackfill(),
}

/** All that Setup knows, and all that can be done in it. */
export function useSetup(connection: ConnectionStatus | undefined, onRefresh: () => Promise<void>): SetupState {
  const [failure, setFailure] = useState<Failure | null>(null)
  const { progress: syncing, lastSyncAt } = connection?.sync ?? {}
  const { profile, routes, settings, history, ...reads } = useSetupReads(syncing?.folder ?? lastSyncAt ?? '')
  const [isBusy, setBusy] = useState(false)
  const connectMailbox = useMailboxSignIn()
  const [isConnectingRoute, setConnectingRoute] = useState(false)
  const [chosenProvider, chooseProvider] = useState<MailProvider>()
  const [deferral, keepDeferral] = useKeptText(HISTORY_DEFERRED_KEY)
  const [review, keepReview] = useKeptText(AUTONOMY_REVIEW_KEY)

  const { agents, availability } = settings.value ?? {}
  const known = { profile: profile.value, routes: routes.value, history: history.value, agents, availability }
  const isSignedIn = connection?.account && !connection.sync.requiresReconnect
  const provider = (isSignedIn ? undefined : chosenProvider) ?? connection?.provider ?? 'microsoft'
  const historyDeferred = deferral === 'true'
  const autonomyReviewed = !!agents?.length && review === autonomyFingerprint(agents)
  const progress = setupProgress({ ...known, connection, provider, historyDeferred, autonomyReviewed })

  const attempt = async (at: StepName, action: string, work: () => Promise<unknown>) => {
    setFailure(null)
    try {
      await work()
    } catch (error) {
      setFailure({ at, message: failureMessage(action, error) })
    }
  }
  /** One at a time. What it changes, the window around us has read as well. */
  const act = async (at: StepName, work: () => Promise<unknown>) => {
    setBusy(true)
    await attempt(at, 'Could not complete that setup action', async () => {
      await work()
      await onRefresh() // or the button would be there once more before its step is done
    })
    setBusy(false)
  }

  const actions: SetupActions = {
    retry() {
      setFailure(null)
      reads.readAgain()
      onRefresh()
    },
    takeProfile: (stored) => profile.take(stored),
    chooseProvider,
    signIn() {
      // Connecting sets the agents to work, so this doesn't rest on the button being away.
      if (progress.profileComplete) act('mailbox', () => connectMailbox(provider))
      else setFailure({ at: 'mailbox', message: 'Complete and save the work profile before connecting a mailbox.' })
    },
    async connectRoute() {
      setConnectingRoute(true)
      await attempt('route', 'Could not connect Codex', async () =>
        routes.take(await window.tolvane.connectAiProvider('codex-cli')),
      )
      setConnectingRoute(false)
    },
    readHistory: (action) => act('history', async () => history.take(await HISTORY_ACTIONS[action]())),
    deferHistory: (isDeferred) => keepDeferral(isDeferred ? 'true' : null),
    setAutonomy: (agentId, level) =>
      attempt('autonomy', 'Could not save the autonomy setting', async () => {
        const changed = await window.tolvane.setAgentAutonomy(agentId, level)
        if (availability) settings.take({ agents: changed, availability })
        keepReview(null)
      }),
    confirmAutonomy: () => keepReview(autonomyFingerprint(agents ?? [])),
  }
  return {
    known,
    progress,
    provider,
    historyDeferred,
    autonomyReviewed,
    readFailure: reads.failure,
    failure,
    isBusy,
    isConnectingRoute,
    actions,
  }
}
