/*
 * Draws a progress bar, a line of figures and a list of three steps, all worked out from one
 * standing on each render. The bar's spoken text comes from valueText, the line below it from
 * progressWords and downloadEstimate, and the steps from stepsOf. No state is kept here.
 */
import type { UpdateStanding } from './update-standing.ts'
import { downloadEstimate, progressWords } from './update-words.ts'

export interface UpdateJourneyProps {
  readonly standing: UpdateStanding
  readonly version: string
}

/** How far the new version has come: its download in figures, and the steps until it runs. */
export function UpdateJourney({ standing, version }: UpdateJourneyProps) {
  const { update, percent, isPreparing, isStalled, isFinishing, isCancelling } = standing
  const whole = Math.floor(percent)
  // A sweeping bar has a fixed width of 28%; once stalled it stands still at the real percent.
  const isSweeping = isPreparing && !isStalled
  // Time left is told just while bytes are expected to come in; a stall, the finishing step or a
  // cancel would make it meaningless.
  const isMeasured = update.phase === 'downloading' && !isStalled && !isFinishing && !isCancelling
  const estimate = isMeasured ? downloadEstimate(update.secondsRemaining) : ''
  return (
    <>
      <div
        className="software-update__bar"
        role="progressbar"
        aria-label={`TolvaneMail ${version} download`}
        aria-valuemin={0}
        aria-valuemax={100}
        aria-valuenow={isPreparing ? undefined : whole}
        aria-valuetext={valueText(standing, whole)}
        data-sweeps={isSweeping}
      >
        <div style={{ width: `${isSweeping ? 28 : percent}%` }} />
      </div>
      <p className="software-update__details">
        <span>{progressWords(standing)}</span>
        {estimate && <span>{estimate}</span>}
      </p>
      <ol className="software-update__steps" aria-label="Update steps">
        {stepsOf(standing).map(({ name, mark, isCurrent, isDone }) => (
          <li key={name} aria-current={isCurrent ? 'step' : undefined} data-done={isDone}>
            <span className="software-update__step-mark">{mark}</span>
            {name}
          </li>
        ))}
      </ol>
    </>
  )
}

function valueText({ update, isStalled, isPreparing, isFinishing }: UpdateStanding, percent: number): string {
  // A stall can coincide with preparing or finishing, so it is asked first.
  if (isStalled) return `${percent}% downloaded, waiting for progress`
  if (isPreparing) return 'Preparing download'
  if (isFinishing) return 'Download received, finishing up'
  return update.phase === 'ready' ? 'Download complete' : `${percent}% downloaded`
}

/**
 * Ready without installing gives ✓, 2, 3 with the second step current; installing then gives ✓, ✓,
 * 3 with the third current.
 */
function stepsOf({ update, installing }: UpdateStanding) {
  const isReady = update.phase === 'ready'
  return [
    { name: 'Download', mark: isReady ? '✓' : '1', isCurrent: !isReady, isDone: isReady },
    { name: 'Ready to install', mark: installing ? '✓' : '2', isCurrent: isReady && !installing, isDone: installing },
    { name: 'Restart', mark: '3', isCurrent: installing, isDone: false },
  ]
}
