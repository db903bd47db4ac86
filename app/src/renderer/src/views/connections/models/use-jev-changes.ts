import { useState } from 'react'
import type { JevStatus } from '#shared/jev.ts'
import { useAction } from '../../../hooks/use-action.ts'
import type { Loaded } from '../../../hooks/use-loaded.ts'
import { useProblem } from '../../../hooks/use-problem.ts'

export interface JevChanges {
  readonly isBusy: boolean
  /** What came of the last change, or ''. */
  readonly outcome: string
  /** Why there is something amiss, or ''. It never tells a refusal in detail: that could hold the key. */
  readonly problem: string
  /** `work` gives the sentence that tells what came of it, or ''. */
  readonly change: (work: () => Promise<string>) => void
  readonly refresh: () => void
}

/** One change at a time, after which the card shows what has become of the service. */
export function useJevChanges(jev: Loaded<JevStatus>): JevChanges {
  const [outcome, setOutcome] = useState('')
  const { message, clear, attempt } = useProblem()
  const { running, run } = useAction<'change'>()
  const unread = jev.message && 'Could not read the Jev connection. Try refreshing its status.'
  const refused = message && 'Could not update Jev. Check the key, OS credential storage, and connection, then retry.'
  return {
    isBusy: running !== null,
    outcome,
    problem: refused || unread,
    change(work) {
      run('change', () => {
        setOutcome('')
        return attempt(async () => {
          setOutcome(await work())
          jev.take(await window.tolvane.jevStatus())
        })
      })
    },
    refresh() {
      clear()
      jev.reload()
    },
  }
}
