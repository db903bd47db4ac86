import { showMenu } from './menu.ts'
import type { EditCommand, Tell } from './messages.ts'

const WITHOUT_TEXT = new Set(['button', 'checkbox', 'color', 'file', 'image', 'radio', 'range', 'reset', 'submit'])

/** The browser's own menu offers to search the web for the text. This one stands in its place, on text fields only. */
export function offerEditMenu(tell: Tell): void {
  window.addEventListener('contextmenu', (event) => {
    if (event.defaultPrevented) return // the page has a menu of its own there
    event.preventDefault()
    const offers = editOffers(event.target)
    const items = offers.map(({ label }, id) => ({ kind: 'command', id, label, keys: '' }) as const)
    if (items.length === 0) return
    showMenu({
      groups: [{ label: '', items }],
      place: { group: 0, item: 0 },
      point: { x: event.clientX, y: event.clientY },
      choose: (id) => offers[id] && tell({ kind: 'edit', command: offers[id].command }),
    })
  })
}

function editOffers(target: EventTarget | null): { label: string; command: EditCommand }[] {
  if (!(target instanceof HTMLElement) || !holdsText(target)) return []
  const canChange = target.isContentEditable || !target.matches(':disabled, [readonly]')
  const hasSelection = document.getSelection()?.toString() !== ''
  return [
    ...(canChange && hasSelection ? [{ label: 'Cut', command: 'cut' } as const] : []),
    ...(hasSelection ? [{ label: 'Copy', command: 'copy' } as const] : []),
    ...(canChange ? [{ label: 'Paste', command: 'paste' } as const] : []),
  ]
}

function holdsText(target: HTMLElement): boolean {
  if (target instanceof HTMLInputElement) return !WITHOUT_TEXT.has(target.type)
  return target instanceof HTMLTextAreaElement || target.isContentEditable
}
