import { isShown } from '../is-shown.ts'

/** What Tab can reach inside a modal layer. */
export const FOCUSABLE = [
  'a[href]',
  'button:not(:disabled)',
  'input:not(:disabled)',
  'select:not(:disabled)',
  'textarea:not(:disabled)',
  '[tabindex]',
]
  .map((selector) => `${selector}:not([tabindex="-1"])`)
  .join()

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

/** In the order of the document. */
export function focusStops(panel: HTMLElement): HTMLElement[] {
  return [...panel.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(isShown)
}
