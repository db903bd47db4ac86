import { configure } from '@testing-library/react'
import { WAIT_LIMIT_MS } from '../time-limits.ts'

configure({ asyncUtilTimeout: WAIT_LIMIT_MS })

/** What jsdom leaves out and screens call. It lays nothing out, so nothing scrolls, and only styles hide an element. */
Element.prototype.scrollIntoView ??= () => {}
Element.prototype.checkVisibility ??= function isVisible(this: Element): boolean {
  if (getComputedStyle(this).visibility === 'hidden') return false
  for (let at: Element | null = this; at; at = at.parentElement) {
    if (getComputedStyle(at).display === 'none') return false
  }
  return true
}
globalThis.ResizeObserver ??= class {
  observe() {}
  unobserve() {}
  disconnect() {}
}
/** Everything is in view. */
globalThis.IntersectionObserver ??= class {
  readonly root = null
  readonly rootMargin = ''
  readonly scrollMargin = ''
  readonly thresholds = []
  readonly #tell: (target: Element) => void

  constructor(tell: IntersectionObserverCallback) {
    this.#tell = (target) => tell([{ target, isIntersecting: true } as IntersectionObserverEntry], this)
  }
  observe(target: Element) {
    this.#tell(target)
  }
  unobserve() {}
  disconnect() {}
  takeRecords() {
    return []
  }
}
