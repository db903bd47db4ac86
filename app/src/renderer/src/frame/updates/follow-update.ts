import type { UpdateState } from '#shared/views/updates.ts'

const EVERY_MS = 500

/**
 * Hands on the state of the update again and again, until the function that it returns ends it. Failed reads are left
 * out: while the application quits for its installer, nobody answers any more.
 */
export function followUpdate(take: (update: UpdateState) => void): () => void {
  let isOver = false
  let isReading = false
  const timer = setInterval(async () => {
    if (isReading) return
    isReading = true
    const update = await window.tolvane.updateStatus().catch(() => null)
    isReading = false
    if (update && !isOver) take(update)
  }, EVERY_MS)
  return () => {
    isOver = true
    clearInterval(timer)
  }
}
