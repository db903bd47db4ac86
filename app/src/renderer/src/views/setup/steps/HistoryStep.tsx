import type { ReactNode } from 'react'
import type { BackfillState } from '#shared/views/memory.ts'
import { Button } from '../../../components/Button.tsx'
import { backfillDetail } from '../history-detail.ts'
import { Step } from '../Step.tsx'
import type { SetupProgress } from '../setup-progress.ts'
import type { HistoryAction } from '../use-setup.ts'

export interface HistoryStepProps {
  readonly progress: SetupProgress
  readonly history: BackfillState | undefined
  readonly isDeferred: boolean
  readonly isBusy: boolean
  readonly problem: ReactNode
  readonly onRead: (action: HistoryAction) => void
  readonly onDefer: (isDeferred: boolean) => void
}

export function HistoryStep(props: HistoryStepProps) {
  const { progress, history, isDeferred, problem } = props
  return (
    <Step
      number={4}
      state={progress.steps.history}
      title={isDeferred ? 'History pass skipped for now' : 'Learn from your history (optional)'}
      detail={detailOf(progress, history, isDeferred)}
      problem={problem}
      action={progress.historyAvailable && <HistoryButtons {...props} />}
    />
  )
}

function HistoryButtons({ progress, history, isDeferred, isBusy, onRead, onDefer }: HistoryStepProps) {
  const { historyResolved, historyRunning } = progress
  const canRead = !isDeferred && history && history.phase !== 'done' && history.availableMessages > 0
  return (
    <>
      {canRead && <ReadButton phase={history.phase} isRunning={historyRunning} isBusy={isBusy} onRead={onRead} />}
      {isDeferred && <Button onClick={() => onDefer(false)}>Reconsider history pass</Button>}
      {!historyResolved && !historyRunning && <Button onClick={() => onDefer(true)}>Skip for now</Button>}
    </>
  )
}

interface ReadButtonProps extends Pick<HistoryStepProps, 'isBusy' | 'onRead'> {
  readonly phase: BackfillState['phase']
  readonly isRunning: boolean
}

/** Starts the reading, stops it or goes on with it. It stays the same button, so the keyboard stays on it. */
function ReadButton({ phase, isRunning, isBusy, onRead }: ReadButtonProps) {
  const action = isRunning ? 'cancel' : phase === 'paused' ? 'resume' : 'start'
  const start = isBusy ? 'Starting…' : 'Read my history'
  const labels: Record<HistoryAction, string> = { cancel: 'Cancel', resume: 'Resume', start }
  return (
    <Button
      tone={isRunning ? 'default' : 'primary'}
      disabled={isBusy}
      focusableWhenDisabled
      onClick={() => onRead(action)}
    >
      {labels[action]}
    </Button>
  )
}

function detailOf(
  { historyAvailable }: SetupProgress,
  history: BackfillState | undefined,
  isDeferred: boolean,
): string {
  if (isDeferred) return 'Skipped. You can run this optional pass later; it does not block normal mail triage.'
  if (historyAvailable) return backfillDetail(history)
  return 'Connect both your mailbox and Codex first. You can skip this optional history pass and return later.'
}
