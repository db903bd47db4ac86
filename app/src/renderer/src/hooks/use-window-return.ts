import { useEffect, useEffectEvent } from 'react'

/** Acts each time that the user comes back to this window. What was changed in another has not been heard of here. */
export function useWindowReturn(act: () => unknown): void {
  const comeBack = useEffectEvent(act)
  useEffect(() => {
    const hear = () => void comeBack()
    window.addEventListener('focus', hear)
    return () => window.removeEventListener('focus', hear)
  }, [])
}
