import { flushSync } from 'react-dom'

/**
 * Changes what the box holds, and brings the caret to its end or to where it is told. All of it at once: the next key may be
 * on its way, and has to find the caret in its new place.
 */
export function rewriteBox(box: HTMLTextAreaElement | null, change: () => void, caret?: number): void {
  flushSync(change)
  const place = caret ?? box?.value.length ?? 0
  box?.focus()
  box?.setSelectionRange(place, place)
}
