import { chooseFiles } from './choose-files.ts'
import { offerEditMenu } from './edit-menu.ts'
import { keepInside } from './keep-inside.ts'
import { followKeys } from './keys.ts'
import type { PageMenu, Tell, WindowScript } from './messages.ts'
import { HANDOVER } from './open-wire.ts'

/** All three exist in the world of the bridge only; the page sees none of them. */
declare global {
  var toBackground: ((text: string) => void) | undefined
  var windowMenu: PageMenu
  var windowScript: WindowScript
}

/** The background process's hand in the window. It shares the document with the page, but no object and no global. */
export function connectWindow(toBackground: (text: string) => void): void {
  const tell: Tell = (message, call = '') => toBackground(`${JSON.stringify(message)}\n${call}`)
  const takeWire = (event: Event) => {
    event.stopImmediatePropagation()
    const host = (event as MouseEvent).relatedTarget as HTMLElement
    globalThis.windowScript = scriptOn(host.shadowRoot as ShadowRoot, tell)
  }
  window.addEventListener(HANDOVER, takeWire, { once: true, capture: true })
  reportState(tell)
  keepInside(tell)
  followKeys(globalThis.windowMenu, tell)
  offerEditMenu(tell)
}

function scriptOn(wire: ShadowRoot, tell: Tell): WindowScript {
  const filesOfCalls = new Map<number, File[]>()
  let lastFiles = 0
  let files = 0
  wire.addEventListener('files', (event) => {
    files = ++lastFiles
    filesOfCalls.set(files, [...((event as DragEvent).dataTransfer?.files ?? [])])
  })
  wire.addEventListener('call', (event) => {
    tell({ kind: 'call', files }, (event as CustomEvent<string>).detail)
    files = 0
  })
  wire.addEventListener('close', () => tell({ kind: 'close' }))
  let asksBeforeClosing = false
  window.addEventListener('beforeunload', (event) => {
    if (asksBeforeClosing) event.preventDefault()
  })
  return {
    askBeforeClosing(asks) {
      asksBeforeClosing = asks
    },
    setHash(hash) {
      location.hash = hash
    },
    deliver: (what, text) => void wire.dispatchEvent(new CustomEvent(what, { detail: text })),
    takeFiles(id) {
      const taken = filesOfCalls.get(id) ?? []
      filesOfCalls.delete(id)
      return taken
    },
    chooseFiles,
    ask: (question, proposal) => prompt(question, proposal),
    agrees: (question) => confirm(question),
  }
}

function reportState(tell: Tell): void {
  const tellFocus = () => tell({ kind: 'focus', hasFocus: document.hasFocus() })
  window.addEventListener('focus', tellFocus)
  window.addEventListener('blur', tellFocus)
  if (document.hasFocus()) tellFocus()
  let timer = 0
  window.addEventListener('resize', () => {
    clearTimeout(timer)
    timer = setTimeout(() => tell({ kind: 'resized' }), 150) // when the user has let go
  })
}
