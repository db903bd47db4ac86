import { isShown } from '../is-shown.ts'

/** What can take the focus at all, be it by code alone. */
export const CAN_TAKE_FOCUS = [
  'a[href]',
  'details > summary',
  'button:not(:disabled)',
  'input:not(:disabled)',
  'select:not(:disabled)',
  'textarea:not(:disabled)',
  '[contenteditable="true"]',
  '[tabindex]',
].join()

type TabKey = Pick<KeyboardEvent, 'key' | 'shiftKey' | 'preventDefault'>

/** Keeps Tab inside the panel. It gets every key pressed there, and leaves all others alone. */
export function trapTab(event: TabKey, panel: HTMLElement | null): void {
  if (event.key !== 'Tab' || !panel) return
  const next = stopAfter(document.activeElement, panel, event.shiftKey)
  if (!next) return
  event.preventDefault()
  next.focus()
}

/** Null where the platform itself finds the next stop. */
function stopAfter(focused: Element | null, panel: HTMLElement, backwards: boolean): HTMLElement | null {
  const stops = focusStops(panel)
  if (stops.length === 0) return panel
  const [first, last] = [stops[0], stops.at(-1)]
  const isOutside = !panel.contains(focused)
  if (backwards) return isOutside || focused === panel || focused === first ? (last ?? null) : null
  return isOutside || focused === last ? (first ?? null) : null
}

/** What Tab reaches inside the panel, in the order of the document. */
export function focusStops(panel: HTMLElement): HTMLElement[] {
  const all = [...panel.querySelectorAll<HTMLElement>(CAN_TAKE_FOCUS)]
  return all.filter((element) => element.tabIndex >= 0 && isShown(element))
}
