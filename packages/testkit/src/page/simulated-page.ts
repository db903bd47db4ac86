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
