import { useEffect, useEffectEvent } from 'react'

/**
 * For what may go while the focus is in it, or in a dialog of its own: the focus would fall to the page, where no key does
 * anything. `parts` is another text whenever only a part of it goes.
 */
export function useFocusHome(home: () => HTMLElement | null, parts = ''): void {
  const goHome = useEffectEvent(() => {
    if (document.activeElement === document.body) home()?.focus({ preventScroll: true })
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: the end of a part is an end too
  useEffect(() => () => void setTimeout(() => goHome()), [parts]) // when everybody else has put the focus where they want it
}
