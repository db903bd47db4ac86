import { useAction } from '../../hooks/use-action.ts'
import { sendWindowEvent } from '../../window/window-events.ts'
import { draftReport, reviewReport } from './triage-words.ts'
import type { Report } from './use-report.ts'

const REVIEW_LIMIT = 25

export interface HeaderRuns {
  readonly isReviewing: boolean
  readonly isDrafting: boolean
  readonly review: () => void
  readonly writeReplies: () => void
}

/** The two agents that the user can set to work on the whole queue. Both may be at it at the same time. */
export function useHeaderRuns(report: Report, onChanged: () => Promise<void>): HeaderRuns {
  const reviewer = useAction<'review'>()
  const drafter = useAction<'draft'>()

  /** An agent that refuses says so in its outcome. The queue is read again all the same: it may have done a part. */
  const passOf = async <Outcome extends { readonly error?: string }>(
    pass: () => Promise<Outcome>,
    describe: (outcome: Outcome) => string,
  ) => {
    const outcome = await pass()
    sendWindowEvent('tolvane:agent-failure-change')
    await onChanged()
    if (outcome.error) throw new Error(outcome.error)
    return describe(outcome)
  }
  return {
    isReviewing: reviewer.running !== null,
    isDrafting: drafter.running !== null,
    review: () =>
      reviewer.run('review', () =>
        report.during(() => passOf(() => window.tolvane.runReviewer(REVIEW_LIMIT), reviewReport)),
      ),
    writeReplies: () =>
      drafter.run('draft', () => report.during(() => passOf(() => window.tolvane.runDrafter(), draftReport))),
  }
}
