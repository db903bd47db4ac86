import { useEffect, useEffectEvent } from 'react'

/**
 * For what may go while the focus is in it, or in a dialog of its own: the focus would fall to the page, where no key does
 * anything.
 */
export function useFocusHome(home: () => HTMLElement | null): void {
  const goHome = useEffectEvent(() => {
    if (document.activeElement === document.body) home()?.focus({ preventScroll: true })
  })
  useEffect(() => () => void setTimeout(() => goHome()), []) // when everybody else has put the focus where they want it
}
