import { type RefObject, useLayoutEffect, useRef } from 'react'

/** Opens each list where the user left it, and a new one at its top. */
export function useListPlace(list: RefObject<HTMLElement | null>, shown: string, isHidden: boolean): void {
  const places = useRef(new Map<string, number>())
  useLayoutEffect(() => {
    const element = list.current
    if (!element || isHidden) return // hidden, it has no place
    element.scrollTop = places.current.get(shown) ?? 0
    const note = () => places.current.set(shown, element.scrollTop)
    element.addEventListener('scroll', note)
    return () => element.removeEventListener('scroll', note)
  }, [list, shown, isHidden])
}
