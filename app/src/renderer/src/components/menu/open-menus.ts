/** What closes each open menu, the newest last. */
const open: (() => void)[] = []

/**
 * Escape closes the newest menu and nothing else. What lies around a menu may listen for the key on the window too, and
 * listeners there hear it in the order in which they came: this one came with the program, before any component.
 */
window.addEventListener(
  'keydown',
  (event) => {
    const close = event.key === 'Escape' && open.at(-1)
    if (!close) return
    event.preventDefault()
    event.stopImmediatePropagation()
    close()
  },
  true,
)

/** Returns what ends it. */
export function closeOnEscape(close: () => void): () => void {
  open.push(close)
  return () => void open.splice(open.indexOf(close), 1)
}
