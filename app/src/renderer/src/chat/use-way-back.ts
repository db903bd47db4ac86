import { type RefObject, useEffectEvent, useLayoutEffect } from 'react'
import { openerInPage, rememberOpener, useOpener } from '../components/dialog/opener.ts'

/**
 * When the panel goes with the focus in it, that returns to where the panel was opened from. `home` names what has it when
 * nothing of that is left, and may be drawn in place of the panel. What this gives does so earlier, for a panel that begins to
 * close: the next key is meant for what is behind it already.
 */
export function useWayBack(panel: RefObject<HTMLElement | null>, home: () => HTMLElement | null): () => void {
  const opener = useOpener()
  const goBack = useEffectEvent(() => {
    const target = openerInPage(opener)
    if (target) target.focus()
    else queueMicrotask(() => home()?.focus()) // all is in its new place by then, and no list has taken the focus for lost
  })
  useLayoutEffect(() => {
    const element = panel.current
    if (element) rememberOpener(element, opener)
    return () => {
      if (element?.contains(document.activeElement)) goBack()
    }
  }, [panel, opener])
  return () => {
    const from = openerInPage(opener)
    const target = from === document.body ? null : from // the page can't take the focus from anything
    const next = target ?? home() ?? panel.current // which at least writes down no key
    next?.focus()
  }
}
