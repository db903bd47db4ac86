/** What had the focus may have gone with its view. Tab then leads into the new one, and not through the whole sidebar first. */
export function beginInView(): void {
  if (document.activeElement === document.body) beginAtTop()
}

/** The same after a jump, which was no wish to go on in the sidebar. */
export function jumpIntoView(): void {
  if (document.activeElement?.closest('.app-sidebar')) beginAtTop()
  else beginInView()
}

function beginAtTop(): void {
  const conversations = document.querySelector<HTMLElement>('main .conversation-list')
  if (conversations?.checkVisibility()) conversations.focus({ preventScroll: true })
  else beginBeforeAll()
}

/** Nothing has the focus then. A list that is worked by keys takes it. */
function beginBeforeAll(): void {
  const start = document.createElement('span')
  start.tabIndex = -1
  document.querySelector('main')?.prepend(start)
  start.focus({ preventScroll: true })
  start.remove() // the browser remembers where it was
}
