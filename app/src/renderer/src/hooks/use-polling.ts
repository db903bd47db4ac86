import { useEffect, useEffectEvent } from 'react'
import { singleFlight } from './single-flight.ts'

/** Acts every `waitMs` while the component is there, for the first time after one wait. Null pauses it. */
export function usePolling(waitMs: number | null, act: () => unknown): void {
  const actNow = useEffectEvent(act)
  useEffect(() => (waitMs === null ? undefined : poll(waitMs, () => actNow())), [waitMs])
}

/** Until the function that it returns is called. A turn that comes while the one before still runs is left out. */
export function poll(waitMs: number, act: () => unknown): () => void {
  const runOnce = singleFlight()
  const timer = setInterval(() => runOnce(async () => act()), waitMs)
  return () => clearInterval(timer)
}
