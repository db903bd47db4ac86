import { useCallback, useMemo, useState } from 'react'
import type { TriageRow } from '#shared/views/triage.ts'

export interface KeptRows {
  /** The queue, and behind it the kept rows that it has no more. */
  readonly rows: readonly TriageRow[] | undefined
  /** The threads of all that are kept. */
  readonly kept: ReadonlySet<string>
  /** Until the returned function is called. Always the same function. */
  readonly keep: (item: TriageRow) => () => void
}

/**
 * A row in which something is being written stays, also when its thread leaves the queue meanwhile: somebody may answer on it,
 * and then it waits for the Reviewer.
 */
export function useKeptRows(queued: readonly TriageRow[] | undefined): KeptRows {
  const [items, setItems] = useState<readonly TriageRow[]>([])
  const keep = useCallback((item: TriageRow) => {
    setItems((last) => [...last, item])
    return () => setItems((last) => last.filter((each) => each !== item))
  }, [])
  const rows = useMemo(() => {
    const left = items.filter(({ threadId }) => queued?.every((row) => row.threadId !== threadId))
    return queued && left.length > 0 ? [...queued, ...left] : queued
  }, [queued, items])
  const kept = useMemo(() => new Set(items.map(({ threadId }) => threadId)), [items])
  return { rows, kept, keep }
}
