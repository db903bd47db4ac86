import { type RefObject, useEffect } from 'react'

/** Each new number brings the element into the middle of the view and gives it the focus. */
export function useFocusRequest(request: number | undefined, target: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    if (request === undefined) return
    const frame = requestAnimationFrame(() => {
      target.current?.scrollIntoView({ block: 'center', behavior: 'instant' })
      target.current?.focus({ preventScroll: true })
    })
    return () => cancelAnimationFrame(frame)
  }, [request, target])
}
