import { useEffect, useEffectEvent } from 'react'

/**
 * Acts every `waitMs` while the component is there, for the first time after one wait. Null pauses it. A turn that comes
 * while the one before still runs is left out.
 */
export function usePolling(waitMs: number | null, act: () => unknown): void {
  const actNow = useEffectEvent(act)
  useEffect(() => {
    if (waitMs === null) return
    let isActing = false
    const timer = setInterval(async () => {
      if (isActing) return
      isActing = true
      try {
        await actNow()
      } finally {
        isActing = false
      }
    }, waitMs)
    return () => clearInterval(timer)
  }, [waitMs])
}
