import { type RefObject, useCallback, useLayoutEffect, useState } from 'react'
import { flushSync } from 'react-dom'
import type { Viewport } from './visible-rows.ts'

/**
 * What the list shows of itself, known before it is first painted. `follow` is for its scroll events. A hidden list has no
 * height; it keeps what it showed last, so that its rows are still there when it comes back.
 */
export function useViewport(list: RefObject<HTMLElement | null>): { viewport: Viewport; follow: () => void } {
  const [viewport, setViewport] = useState<Viewport>({ top: 0, height: 640 })
  const measure = useCallback(() => {
    const { scrollTop: top = 0, clientHeight: height = 0 } = list.current ?? {}
    if (height > 0) setViewport({ top, height })
  }, [list])
  // At once, or the rows would come a frame later than the place for them.
  const follow = useCallback(() => flushSync(measure), [measure])
  useLayoutEffect(() => {
    measure()
    const observer = new ResizeObserver(follow)
    if (list.current) observer.observe(list.current)
    return () => observer.disconnect()
  }, [list, measure, follow])
  return { viewport, follow }
}
