import { isShown } from '../is-shown.ts'

/** What can take the focus at all, by code too. A modal layer's own rule is narrower: it asks what Tab reaches. */
export const FOCUS_DESTINATION = [
  'a[href]',
  'button:not(:disabled)',
  'input:not(:disabled)',
  'select:not(:disabled)',
  'textarea:not(:disabled)',
  '[contenteditable="true"]',
  '[tabindex]',
].join()

export function canTakeFocus(element: Element | undefined): element is HTMLElement {
  return element?.matches(FOCUS_DESTINATION) ?? false
}

/** Tab in a menu leads to where it would have led from the place that the menu was opened from. */
export function tabAwayFromMenu(opener: HTMLElement | null, backwards: boolean): void {
  const stops = visibleTabStops()
  const beside = opener && !stops.includes(opener) ? stopBeside(opener, stops, backwards) : undefined
  const next = beside ?? adjacentMenuTabStop(opener, stops, backwards)
  next?.focus()
}

/** Wraps at both ends. */
export function adjacentMenuTabStop<Stop>(
  opener: Stop | null,
  stops: readonly Stop[],
  backwards: boolean,
): Stop | undefined {
  const at = opener === null ? -1 : stops.indexOf(opener)
  if (at === -1) return stops.at(backwards ? -1 : 0)
  return stops.at(backwards ? at - 1 : (at + 1) % stops.length)
}

/** For a row that only code can focus, and that is no stop itself. */
function stopBeside(opener: Element, stops: readonly HTMLElement[], backwards: boolean): HTMLElement | undefined {
  const lies = (side: number) => (stop: Element) => (opener.compareDocumentPosition(stop) & side) !== 0
  return backwards
    ? stops.findLast(lies(Node.DOCUMENT_POSITION_PRECEDING))
    : stops.find(lies(Node.DOCUMENT_POSITION_FOLLOWING))
}

function visibleTabStops(): HTMLElement[] {
  const all = document.querySelectorAll<HTMLElement>(FOCUS_DESTINATION)
  return [...all].filter((element) => element.tabIndex >= 0 && !element.closest('[inert]') && isShown(element))
}
