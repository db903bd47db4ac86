/*
 * Draws the top of the update panel from one standing: a ring with a glyph in it, a title with its
 * description, and a percentage. The live region holds the title alone, so a change of the
 * description is not announced. The large figure is hidden from assistive technology and floored,
 * so 99.9 reads 99.
 */
import { ProgressRing } from '../../../components/progress/ProgressRing.tsx'
import { TransferGlyph } from '../../../components/progress/TransferGlyph.tsx'
import type { UpdateStanding } from './update-standing.ts'
import { updateWords } from './update-words.ts'

export interface UpdateHeadProps {
  readonly standing: UpdateStanding
  readonly isComplete: boolean
}

/** What is going on, in words and at a glance. */
export function UpdateHead({ standing, isComplete }: UpdateHeadProps) {
  const { update, percent, hasFailed, isStalled, installing } = standing
  // These states have no figure worth drawing, so the ring takes a fixed arc of 28 and spins. This
  // wins over isComplete and over the 100 percent of a finishing download. A failure or a stall
  // stops the spin but keeps the arc.
  const isUncertain = standing.isPreparing || standing.isFinishing || update.phase === 'checking' || installing
  const [title, description] = updateWords(standing)
  const isComing = update.phase === 'downloading'
  return (
    <div className="software-update__head">
      <div className="software-update__mark">
        <ProgressRing
          size={56}
          radius={24}
          percent={isUncertain ? 28 : isComplete ? 100 : percent}
          isSpinning={isUncertain && !hasFailed && !isStalled}
        />
        <TransferGlyph
          shows={hasFailed ? 'failed' : isComplete ? 'done' : 'download'}
          size={22}
          isMoving={isComing && !isStalled}
        />
      </div>
      <div className="software-update__words">
        <div role="status" aria-atomic="true">
          <h3>{title}</h3>
        </div>
        <p>{description}</p>
      </div>
      {(isComing || update.phase === 'ready') && !hasFailed && (
        <div className="software-update__figure" aria-hidden="true">
          {Math.floor(percent)}
          <small>%</small>
        </div>
      )}
    </div>
  )
}
