import type { Tell } from './messages.ts'

/** Keeps the window from becoming a browser: no link, file or script leads out of the page. */
export function keepInside(tell: Tell): void {
  // Only a link that the user clicks is opened elsewhere: an address that a script opens could carry mail out.
  const keepLink = (event: MouseEvent) => {
    if (event.button > 1) return // the right one, and Back and Forward, follow no link
    const wantsWindow = event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement)
    if (!link?.href || (link.origin === location.origin && !wantsWindow)) return
    event.preventDefault()
    if (event.isTrusted) tell({ kind: 'link', url: link.href })
  }
  window.addEventListener('click', keepLink, true)
  window.addEventListener('auxclick', keepLink, true)

  // A file that falls beside the place for it would be opened.
  const refuseFiles = (event: DragEvent) => {
    if (event.defaultPrevented || !event.dataTransfer?.types.includes('Files')) return
    event.preventDefault()
    event.dataTransfer.dropEffect = 'none'
  }
  window.addEventListener('dragover', refuseFiles)
  window.addEventListener('drop', refuseFiles)

  // The background process sees all other navigation, but not one to a page made by a script.
  navigation.addEventListener('navigate', (event) => {
    const isOutside = !event.destination.url.startsWith('http') && event.downloadRequest === null
    if (isOutside) event.preventDefault()
  })
}
