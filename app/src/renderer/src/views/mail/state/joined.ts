/**
 * One at a time: what is asked for while it runs is done once more afterwards, however often it was asked for. Each promise
 * ends with a run that began after the asking.
 */
export function joined(run: () => Promise<void>): () => Promise<void> {
  let running: Promise<void> | null = null
  let next: Promise<void> | null = null
  const start = () => {
    next = null
    running = run().finally(() => {
      running = null
    })
    return running
  }
  return () => {
    if (!running) return start()
    next ??= running.then(start, start)
    return next
  }
}
