import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react'

/**
 * For a bar that may go while one of its buttons has the focus, often by that very button. The focus would fall to the
 * page. It goes to what `home` names, or else back to where it came from. Null leaves it to `useRowFocus`.
 */
export function useFocusReturn(home?: (() => HTMLElement | null | undefined) | null): RefObject<HTMLDivElement | null> {
  const bar = useRef<HTMLDivElement>(null)
  const from = useRef<EventTarget | null>(null)
  const hadFocus = useRef(false)
  const goHome = useEffectEvent(() => {
    if (home === null) return
    const named = home?.()
    if (named) named.focus()
    else if (from.current instanceof HTMLElement) from.current.focus({ preventScroll: true }) // it may be scrolled away
  })
  useLayoutEffect(() => {
    const element = bar.current
    const isInside = (target: EventTarget | null) => target instanceof Node && element?.contains(target)
    const enter = ({ relatedTarget }: FocusEvent) => {
      if (!isInside(relatedTarget)) from.current = relatedTarget
    }
    element?.addEventListener('focusin', enter)
    return () => {
      hadFocus.current = isInside(document.activeElement) ?? false
    }
  }, [])
  // Later than the layout effect: by now everything else has its new place in the page.
  useEffect(() => () => void (hadFocus.current && goHome()), [])
  return bar
}
