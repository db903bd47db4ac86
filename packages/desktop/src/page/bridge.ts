import { openWire } from './open-wire.ts'
import { connectWindow } from './window-script.ts'
import type { Wire } from './wire.ts'

/**
 * Gives the page one read-only object under `name`, before the page's own code runs.
 *
 * The built script that calls this runs twice in every page: in a world of its own, which alone reaches the background
 * process, and in the page's world, where the object is made. The wire between the two is an element that no page finds.
 */
export function exposeBridge(name: string, make: (wire: Wire) => object): void {
  if (window !== window.top) return // frames have no business with the application
  if (globalThis.toBackground) connectWindow(globalThis.toBackground)
  else Object.defineProperty(window, name, { value: Object.freeze(make(openWire())), enumerable: true })
}
