interface Held {
  holders: number
  readonly inert: boolean
  readonly ariaHidden: string | null
}

const held = new Map<Element, Held>()

/**
 * Makes all else in the window deaf and silent: no focus, no pointer, nothing read out. What comes into the document later
 * is not touched, so a menu or a toast opened over the layer works. Gives the function that ends it; only then can
 * anything behind take the focus again.
 *
 * Layers may end in any order. An element is as it was before the first of them once the last one has let go of it.
 */
export function inertBackground(overlay: Element | null): () => void {
  const elements = [...document.body.children].filter((element) => element !== overlay)
  elements.forEach(hold)
  let isOver = false
  return () => {
    if (isOver) return
    isOver = true
    elements.forEach(letGo)
  }
}

function hold(element: Element): void {
  const before = held.get(element)
  if (before) {
    before.holders++
    return
  }
  held.set(element, {
    holders: 1,
    inert: element.hasAttribute('inert'),
    ariaHidden: element.getAttribute('aria-hidden'),
  })
  element.setAttribute('inert', '')
  element.setAttribute('aria-hidden', 'true')
}

function letGo(element: Element): void {
  const before = held.get(element)
  if (!before || --before.holders > 0) return
  held.delete(element)
  element.toggleAttribute('inert', before.inert)
  if (before.ariaHidden === null) element.removeAttribute('aria-hidden')
  else element.setAttribute('aria-hidden', before.ariaHidden)
}
