import type { ConnectionStatus, MailProvider } from '#shared/views/connection.ts'
import type { BackfillState } from '#shared/views/memory.ts'
import type { ProviderRoute } from '#shared/views/model-routes.ts'
import type { Profile } from '#shared/views/preferences.ts'
import { profileDone } from '../../components/settings/profile-done.ts'

/** What is absent has not been read yet. */
export interface SetupFacts {
  readonly profile?: Profile
  readonly connection: ConnectionStatus | undefined
  /** Of the mailbox that the user is signed in to, else of the one that they want to connect. */
  readonly provider: MailProvider
  readonly routes?: readonly ProviderRoute[]
  readonly history?: BackfillState
  readonly historyDeferred: boolean
  readonly autonomyReviewed: boolean
}

export type StepState = 'done' | 'current' | 'pending' | 'blocked'

export type StepName = 'profile' | 'mailbox' | 'route' | 'history' | 'autonomy'

export interface SetupProgress {
  readonly steps: Readonly<Record<StepName, StepState>>
  readonly profileComplete: boolean
  /** There is a mailbox, whether or not its sign-in still holds. */
  readonly mailboxPresent: boolean
  /** The provider's mailbox is here, and only its sign-in is gone. */
  readonly requiresReconnect: boolean
  readonly signedIn: boolean
  /** The system has no secret storage, so a sign-in could not be kept. */
  readonly noKeychain: boolean
  /** The provider doesn't know this application yet: its ids come before any sign-in. */
  readonly takesIds: boolean
  readonly aiReady: boolean
  readonly historyAvailable: boolean
  readonly historyResolved: boolean
  readonly historyRunning: boolean
  readonly autonomyAvailable: boolean
  readonly setupComplete: boolean
}

/** Where the user stands. Nothing of it is stored: each fact may change at any time, and the steps with it. */
export function setupProgress(facts: SetupFacts): SetupProgress {
  const { connection, history, autonomyReviewed } = facts
  const profileComplete = profileDone(facts.profile)
  const mailboxPresent = connection?.account !== undefined
  const hasLostSignIn = connection?.sync.requiresReconnect ?? false
  const requiresReconnect = hasLostSignIn && facts.provider === (connection?.provider ?? 'microsoft')
  const signedIn = mailboxPresent && !hasLostSignIn
  const noKeychain = connection?.canSignIn === false
  const takesIds = !noKeychain && missingKeys(facts).length > 0
  const aiReady = areRoutesReady(facts.routes)
  // A mailbox that only has to be reconnected keeps the later steps as they are.
  const historyAvailable = mailboxPresent && aiReady
  const historyResolved = facts.historyDeferred || isHistorySettled(history)
  const autonomyAvailable = historyAvailable && historyResolved
  return {
    steps: {
      profile: profileComplete ? 'done' : 'current',
      mailbox: mailboxStep(signedIn, profileComplete, noKeychain),
      route: aiReady ? 'done' : mailboxPresent ? 'current' : 'pending',
      history: historyStep(historyAvailable, historyResolved, history),
      autonomy: !autonomyAvailable ? 'pending' : autonomyReviewed ? 'done' : 'current',
    },
    profileComplete,
    mailboxPresent,
    requiresReconnect,
    signedIn,
    noKeychain,
    takesIds,
    aiReady,
    historyAvailable,
    historyResolved,
    historyRunning: history !== undefined && RUNNING.has(history.phase),
    autonomyAvailable,
    setupComplete: profileComplete && signedIn && aiReady && historyResolved && autonomyReviewed,
  }
}

const RUNNING: ReadonlySet<BackfillState['phase']> = new Set(['submitted', 'processing', 'ingesting'])

function missingKeys({ connection, provider }: SetupFacts): readonly string[] {
  return (provider === 'google' ? connection?.missingGoogleConfig : connection?.missingConfig) ?? []
}

/** Several stages may share a target, and every target has to be there. */
function areRoutesReady(routes: readonly ProviderRoute[] | undefined): boolean {
  if (!routes) return false
  const byTarget = new Map(routes.map(({ target, available }) => [target, available]))
  return [...byTarget.values()].every((available) => available)
}

/** It has been read, or there is nothing to read. */
function isHistorySettled(history: BackfillState | undefined): boolean {
  if (!history || history.phase === 'failed') return false
  return history.phase === 'done' || history.availableMessages === 0
}

function mailboxStep(signedIn: boolean, profileComplete: boolean, noKeychain: boolean): StepState {
  if (signedIn) return 'done'
  if (!profileComplete) return 'pending'
  return noKeychain ? 'blocked' : 'current'
}

function historyStep(isAvailable: boolean, isResolved: boolean, history: BackfillState | undefined): StepState {
  if (!isAvailable) return 'pending'
  if (isResolved) return 'done'
  return history?.phase === 'failed' ? 'blocked' : 'current'
}
