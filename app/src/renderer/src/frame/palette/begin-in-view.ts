/** What had the focus may have gone with its view. Tab then leads into the new one, and not through the whole sidebar first. */
export function beginInView(): void {
  if (document.activeElement !== document.body) return
  const start = document.createElement('span')
  start.tabIndex = -1
  document.querySelector('main')?.prepend(start)
  start.focus({ preventScroll: true })
  start.remove() // the browser remembers where it was
}
