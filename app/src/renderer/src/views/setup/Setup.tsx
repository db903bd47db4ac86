import { useRef } from 'react'
import type { ConnectionStatus } from '#shared/views/connection.ts'
import type { StoreStatus } from '#shared/views/status.ts'
import { ViewHeader } from '../../components/ViewHeader.tsx'
import { useDoubleClicks } from '../../hooks/use-double-clicks.ts'
import { useKeptFocus } from '../../hooks/use-kept-focus.ts'
import type { Navigate } from '../../window/view-ids.ts'
import { Introduction } from './Introduction.tsx'
import { SetupComplete } from './SetupComplete.tsx'
import { SetupProblem } from './SetupProblem.tsx'
import { SyncLine } from './SyncLine.tsx'
import { AutonomyStep } from './steps/AutonomyStep.tsx'
import { HistoryStep } from './steps/HistoryStep.tsx'
import { MailboxStep } from './steps/MailboxStep.tsx'
import { ProfileStep } from './steps/ProfileStep.tsx'
import { RouteStep } from './steps/RouteStep.tsx'
import { type Failure, useSetup } from './use-setup.ts'
import './Setup.css'

export interface SetupProps {
  readonly status: StoreStatus | undefined
  readonly connection: ConnectionStatus | undefined
  /** Ends when `status` and `connection` are the present ones. */
  readonly onRefresh: () => Promise<void>
  readonly onNavigate: Navigate<'settings' | 'triage' | 'mail'>
}

/** Leads a new user from their work profile to a mailbox that the agents may work on. */
export function Setup({ status, connection, onRefresh, onNavigate }: SetupProps) {
  const setup = useSetup(connection, onRefresh)
  const { known, progress, provider, failure, isBusy, actions } = setup
  const whole = useRef<HTMLDivElement>(null)
  useKeptFocus(whole) // a finished step takes its button with it
  const problemAt = (place: Failure['at']) =>
    failure?.at === place && <SetupProblem message={failure.message} onRetry={actions.retry} />
  return (
    <div ref={whole} className="setup" {...useDoubleClicks()}>
      <ViewHeader title="Set up TolvaneMail" meta="five steps · local-first with disclosed AI processing" />
      {setup.readFailure && <SetupProblem message={setup.readFailure} onRetry={actions.retry} />}
      <Introduction provider={provider} isSignedIn={progress.signedIn} canSend={connection?.canSend ?? false} />
      <ol className="setup__steps">
        <ProfileStep progress={progress} profile={known.profile} onSaved={actions.takeProfile} />
        <MailboxStep
          {...{ progress, connection, provider, isBusy }}
          problem={problemAt('mailbox')}
          onChooseProvider={actions.chooseProvider}
          onIdsSaved={onRefresh}
          onSignIn={actions.signIn}
        />
        <RouteStep
          progress={progress}
          routes={known.routes}
          isConnecting={setup.isConnectingRoute}
          problem={problemAt('route')}
          onConnect={actions.connectRoute}
          onOpenConnections={() => onNavigate('settings')}
        />
        <HistoryStep
          progress={progress}
          history={known.history}
          isDeferred={setup.historyDeferred}
          isBusy={isBusy}
          problem={problemAt('history')}
          onRead={actions.readHistory}
          onDefer={actions.deferHistory}
        />
        <AutonomyStep
          progress={progress}
          agents={known.agents}
          availability={known.availability}
          isReviewed={setup.autonomyReviewed}
          problem={problemAt('autonomy')}
          onChange={actions.setAutonomy}
          onConfirm={actions.confirmAutonomy}
        />
      </ol>
      {progress.setupComplete && <SetupComplete onNavigate={onNavigate} />}
      {connection && progress.signedIn && <SyncLine sync={connection.sync} status={status} />}
    </div>
  )
}
