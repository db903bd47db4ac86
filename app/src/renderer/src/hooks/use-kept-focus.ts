import { type RefObject, useEffect } from 'react'
import { focusStops } from '../components/dialog/focus-stops.ts'

export interface KeptFocusOptions {
  /** Finds elements whose rows keep to themselves: behind the last one comes the one before. */
  readonly lists?: string
  /**
   * Finds elements whose buttons decide something. When the pressed one has gone, its card gets the focus, since a second press
   * must not undo the first or decide about the next card. Tab goes on from there.
   */
  readonly cards?: string
}

const NONE = ':not(*)'

/**
 * When what has the focus leaves the element, what now stands in its place gets it, or what comes next. Else it would fall to
 * the page, and whoever works by keys would begin at the window's first control again. What goes while a dialog covers it is
 * replaced when the dialog has closed.
 */
export function useKeptFocus(
  around: RefObject<HTMLElement | null>,
  { lists = NONE, cards = NONE }: KeptFocusOptions = {},
): void {
  useEffect(() => {
    const element = around.current
    if (!element) return
    let focused: Node | null = null
    let gap: MutationRecord | undefined // where that stood, once it has gone
    const isCovered = () => element.closest('[inert]') !== null
    const note = ({ target }: FocusEvent) => {
      focused = target as Node
      gap = undefined
    }
    const forget = () => {
      if (focused?.isConnected && document.activeElement !== focused && !isCovered()) focused = null
    }
    const leave = () => queueMicrotask(forget) // by then it is known whether it has left the page, or only lost the focus
    const observer = new MutationObserver((changes) => {
      forget()
      if (!focused || focused.isConnected) return
      gap ??= changes.find(({ target, removedNodes }) => {
        return target.isConnected && [...removedNodes].some((removed) => removed.contains(focused))
      })
      if (isCovered()) return
      focused = null
      if (!gap?.target.isConnected || document.activeElement !== document.body) return
      const card = cardAt(gap, cards)
      if (card) {
        card.tabIndex = -1
        return card.focus({ preventScroll: true })
      }
      const list = gap.target as HTMLElement
      const isList = list.matches(lists) && focusStops(list).length > 0
      stopAfter(gap, isList ? list : element)?.focus()
    })
    element.addEventListener('focusin', note)
    element.addEventListener('focusout', leave)
    observer.observe(element, { childList: true, subtree: true })
    observer.observe(document.body, { attributeFilter: ['inert'], subtree: true })
    return () => {
      element.removeEventListener('focusin', note)
      element.removeEventListener('focusout', leave)
      observer.disconnect()
    }
  }, [around, lists, cards])
}

/** The one that has lost something, or has taken the place of another. */
function cardAt({ target, previousSibling }: MutationRecord, cards: string): HTMLElement | null {
  const inPlace = previousSibling?.isConnected ? previousSibling.nextSibling : target.firstChild
  const card = (target as HTMLElement).closest<HTMLElement>(cards)
  return card ?? (inPlace instanceof HTMLElement && inPlace.matches(cards) ? inPlace : null)
}

/** The first stop behind the gap, or the last of all. */
function stopAfter({ target, previousSibling }: MutationRecord, around: HTMLElement): HTMLElement | undefined {
  const before = previousSibling?.isConnected ? previousSibling : null
  const stops = focusStops(around)
  const isBehind = (stop: HTMLElement) => {
    const position = (before ?? target).compareDocumentPosition(stop)
    return (position & Node.DOCUMENT_POSITION_FOLLOWING) !== 0 && !before?.contains(stop)
  }
  return stops.find(isBehind) ?? stops.at(-1)
}
