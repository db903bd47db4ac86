import { useMemo } from 'react'
import { useLatest } from '../../hooks/use-latest.ts'
import type { QueueOfRow } from './row/queue-of-row.ts'

/** One object for as long as the screen is there. Its functions do what the last drawn ones do. */
export function useQueueOfRow(queue: QueueOfRow): QueueOfRow {
  const latest = useLatest(queue)
  // biome-ignore lint/correctness/useExhaustiveDependencies: what it begins with always was the same
  return useMemo(() => {
    const now = () => latest.current ?? queue // a row may still end something when the screen has gone
    return {
      row: queue.row,
      move: queue.move,
      keep: queue.keep,
      toggleSelected: (threadId) => now().toggleSelected(threadId),
      openReader: (item) => now().openReader(item),
      openMenu: (item, at) => now().openMenu(item, at),
      reversible: (what, change) => now().reversible(what, change),
      changed: () => now().changed(),
    }
  }, [latest])
}
