import { Button } from '../../components/Button.tsx'
import { ViewHeader } from '../../components/ViewHeader.tsx'
import { newThreads } from './triage-words.ts'
import type { HeaderRuns } from './use-header-runs.ts'

export interface QueueHeaderProps {
  readonly meta: string
  /** Threads that wait for the Reviewer. */
  readonly unreviewed: number
  readonly isEmpty: boolean
  readonly runs: HeaderRuns
}

export function QueueHeader({ meta, unreviewed, isEmpty, runs }: QueueHeaderProps) {
  const { isDrafting, writeReplies } = runs
  const actions = (
    <>
      <Button
        disabled={isDrafting || isEmpty}
        focusableWhenDisabled
        title="Writes a reply for every thread that wants one and has no draft yet. Nothing is sent."
        onClick={writeReplies}
      >
        {isDrafting ? 'Writing…' : 'Write replies'}
      </Button>
      {unreviewed > 0 && <ReviewButton unreviewed={unreviewed} runs={runs} />}
    </>
  )
  return <ViewHeader title="Today" meta={meta} actions={actions} />
}

export function ReviewButton({ unreviewed, runs }: Pick<QueueHeaderProps, 'unreviewed' | 'runs'>) {
  const { isReviewing, review } = runs
  return (
    <Button tone="primary" disabled={isReviewing} focusableWhenDisabled onClick={review}>
      {isReviewing ? 'Reviewing…' : `Review ${newThreads(unreviewed)}`}
    </Button>
  )
}
