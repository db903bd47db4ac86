import { type MouseEvent, useRef } from 'react'

/**
 * The second click of a double click is meant for what the first one hit. Where that has gone meanwhile, nothing may hear of
 * it: it would archive the mail that the first one opened, or open another after one was archived.
 */
export function useDoubleClicks() {
  const hit = useRef<Node>(null)
  const press = (event: MouseEvent) => {
    const target = event.target as Element
    if (event.detail === 1) hit.current = target
    else if (target.closest('button') && document.activeElement?.matches('input, textarea')) {
      event.preventDefault() // the focus stays in the field that the first click has opened
    }
    ignoreStray(event)
  }
  const ignoreStray = (event: MouseEvent) => {
    const target = event.target as Node
    if (event.detail < 2 || hit.current?.contains(target) || target.contains(hit.current)) return
    event.preventDefault() // it would select a word, or take the focus
    event.stopPropagation()
  }
  return { onMouseDownCapture: press, onClickCapture: ignoreStray }
}
