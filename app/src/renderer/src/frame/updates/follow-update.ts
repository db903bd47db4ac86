import type { UpdateState } from '#shared/views/updates.ts'
import { poll } from '../../hooks/use-polling.ts'

const EVERY_MS = 500

/**
 * Hands on the state of the update again and again, until the function that it returns ends it. Failed reads are left
 * out: while the application quits for its installer, nobody answers any more.
 */
export function followUpdate(take: (update: UpdateState) => void): () => void {
  let isOver = false
  const endPolling = poll(EVERY_MS, async () => {
    const update = await window.tolvane.updateStatus().catch(() => null)
    if (update && !isOver) take(update)
  })
  return () => {
    isOver = true
    endPolling()
  }
}
