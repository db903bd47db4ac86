import { type RefObject, useLayoutEffect } from 'react'

/**
 * Opens each thread where it was left, from `places`, and notes there where it is left again. Its messages come later than
 * the pane, so a place further down is taken up as the content grows, until that is long enough or the user scrolls. The
 * scroller has the focus from the start: Escape, j, k and the wheel work without a click.
 */
export function useScrollMemory(
  scroller: RefObject<HTMLElement | null>,
  column: RefObject<HTMLElement | null>,
  threadId: string,
  places: Map<string, number>,
): void {
  useLayoutEffect(() => {
    const element = scroller.current
    const content = column.current
    if (!element || !content) return
    const place = places.get(threadId) ?? 0
    let lastSet = 0
    let isReached = false
    const restore = () => {
      element.scrollTop = place
      lastSet = element.scrollTop // the content may end before it
      isReached = element.scrollHeight - element.clientHeight >= place
    }
    restore()
    element.focus({ preventScroll: true })

    const growth = new ResizeObserver(() => {
      if (!isReached) restore()
      if (isReached) growth.disconnect()
    })
    const follow = () => {
      if (Math.abs(element.scrollTop - lastSet) > 1) isReached = true // the user's own move
      if (isReached) places.set(threadId, element.scrollTop)
    }
    if (!isReached) growth.observe(content)
    element.addEventListener('scroll', follow)
    return () => {
      growth.disconnect()
      element.removeEventListener('scroll', follow)
    }
  }, [scroller, column, threadId, places])
}
