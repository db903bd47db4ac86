import type { KeyboardEvent } from 'react'

/** For the `onKeyDown` of a form. Enter in a field sends it, but neither the one that ends a Japanese word nor a held one. */
export function sendOnEnter(event: KeyboardEvent): void {
  const isStray = event.nativeEvent.isComposing || event.repeat
  if (event.key === 'Enter' && isStray && event.target instanceof HTMLInputElement) event.preventDefault()
}
