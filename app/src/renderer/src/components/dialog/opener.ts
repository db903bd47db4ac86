import { useState } from 'react'

/** What had the focus when a layer opened, by the element that the layer put into the body. */
const openers = new WeakMap<Node, Element | null>()

/** What has the focus as a layer is first drawn. A field that takes it by itself does so before any effect runs. */
export function useOpener(): Element | null {
  const [opener] = useState(() => document.activeElement)
  return opener
}

export function rememberOpener(layer: Node, opener: Element | null): void {
  openers.set(layer, opener)
}

/** Puts the focus back where it was before a layer opened, so that the keys of the view behind answer again. */
export function returnFocus(opener: Element | null): void {
  const isTaken = document.activeElement !== null && document.activeElement !== document.body
  if (!isTaken) openerInPage(opener)?.focus() // else another layer has opened meanwhile
}

/** When the opener has gone together with a layer of its own, it is what that layer was opened from. */
export function openerInPage(opener: Element | null): HTMLElement | SVGElement | null {
  let target = opener
  while (target && !target.isConnected) target = openers.get(target.getRootNode()) ?? null
  return target instanceof HTMLElement || target instanceof SVGElement ? target : null
}
