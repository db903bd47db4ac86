import { useEffect, useEffectEvent } from 'react'

const LOOKED_AT_MS = 2000

/** Acts once `shown` has been on screen for two seconds on end, in a window that has the focus. Null waits for nothing. */
export function useAutomaticRead(shown: string | null, markRead: () => void): void {
  const read = useEffectEvent(markRead)
  useEffect(() => {
    if (shown === null) return
    let timer: ReturnType<typeof setTimeout> | undefined
    const begin = () => {
      clearTimeout(timer)
      const isLookedAt = document.visibilityState === 'visible' && document.hasFocus()
      if (isLookedAt) timer = setTimeout(() => read(), LOOKED_AT_MS)
    }
    const stop = () => clearTimeout(timer)
    begin()
    window.addEventListener('focus', begin)
    window.addEventListener('blur', stop)
    document.addEventListener('visibilitychange', begin)
    return () => {
      stop()
      window.removeEventListener('focus', begin)
      window.removeEventListener('blur', stop)
      document.removeEventListener('visibilitychange', begin)
    }
  }, [shown])
}
