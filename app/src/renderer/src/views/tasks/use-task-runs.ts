import { useState } from 'react'
import { useAction } from '../../hooks/use-action.ts'
import type { Attempt } from '../../hooks/use-problem.ts'
import { sendWindowEvent } from '../../window/window-events.ts'
import { chaserReport, taskerReport } from './run-words.ts'

export interface TaskRuns {
  readonly isReading: boolean
  readonly isChasing: boolean
  /** What the last run has done, or ''. */
  readonly notice: string
  readonly readMail: () => void
  readonly chase: () => void
}

/** The two agents that the user can set to work here. Both may be at it at the same time. */
export function useTaskRuns(attempt: Attempt, onChanged: () => Promise<void>): TaskRuns {
  const tasker = useAction<'read'>()
  const chaser = useAction<'chase'>()
  const [notice, setNotice] = useState('')

  /** An agent that refuses says so in its outcome. The list is read again all the same: it may have done a part. */
  const pass = <Outcome extends { readonly error?: string }>(
    run: () => Promise<Outcome>,
    describe: (outcome: Outcome) => string,
  ) =>
    attempt(async () => {
      setNotice('')
      const outcome = await run()
      sendWindowEvent('tolvane:agent-failure-change')
      if (!outcome.error) setNotice(describe(outcome))
      await onChanged()
      if (outcome.error) throw new Error(outcome.error)
    })
  return {
    isReading: tasker.running !== null,
    isChasing: chaser.running !== null,
    notice,
    readMail: () => tasker.run('read', () => pass(() => window.tolvane.runTasker(), taskerReport)),
    chase: () => chaser.run('chase', () => pass(() => window.tolvane.runChaser(), chaserReport)),
  }
}
