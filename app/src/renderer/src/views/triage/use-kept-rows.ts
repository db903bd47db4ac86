import { useCallback, useState } from 'react'
import type { TriageRow } from '#shared/views/triage.ts'

/**
 * A row in which something is being written stays, also when its thread leaves the queue meanwhile: somebody may answer on it,
 * and then it waits for the Reviewer.
 */
export function useKeptRows(queued: readonly TriageRow[] | undefined) {
  const [kept, setKept] = useState<readonly TriageRow[]>([])
  const keep = useCallback((item: TriageRow) => {
    setKept((last) => [...last, item])
    return () => setKept((last) => last.filter((each) => each !== item))
  }, [])
  const left = kept.filter(({ threadId }) => queued?.every((row) => row.threadId !== threadId))
  return { rows: queued && left.length > 0 ? [...queued, ...left] : queued, keep }
}
