import { closeMenu, pressInMenu, showMenu } from './menu.ts'
import { firstIn, groupOfLetter, type MenuPlace } from './menu-place.ts'
import type { PageMenu, Tell } from './messages.ts'

/** What a browser does on these has no place in the application. */
const BROWSER_KEYS = new Set([
  ...['F1', 'F3', 'F5', 'F6', 'F7', 'F11', 'F12', 'Shift+F3', 'Shift+F5', 'Shift+F6', 'Ctrl+F4', 'Ctrl+F5'],
  ...['Ctrl+Tab', 'Ctrl+Shift+Tab', 'Ctrl+PageUp', 'Ctrl+PageDown', 'Ctrl+Shift+Delete', 'Shift+Escape'],
  ...['Alt+ArrowLeft', 'Alt+ArrowRight', 'Alt+Home'],
  ...Array.from('DEFGHJLNOPQRSTUW', (letter) => `Ctrl+${letter}`),
  ...Array.from('ABCDGIJMNOPQRTW', (letter) => `Ctrl+Shift+${letter}`),
  ...Array.from('123456789', (digit) => `Ctrl+${digit}`),
])

/** The menu's keys work in the whole window, before the page's own. F10 shows the menu, and Alt if it has access keys. */
export function followKeys({ groups, keys }: PageMenu, tell: Tell): void {
  const hasAccessKeys = groups.some(({ label }) => label.includes('&'))
  let isAltAlone = false
  const show = (place: MenuPlace) => {
    showMenu({ groups, place, point: null, choose: (item) => tell({ kind: 'menu', item }) })
  }
  const chooses = (event: KeyboardEvent) => {
    const item = keys[keysOf(event)]
    if (item !== undefined) tell({ kind: 'menu', item })
    return item !== undefined
  }
  const opens = (event: KeyboardEvent) => {
    const group = event.altKey ? groupOfLetter(event.key, groups) : -1
    const opensBar = keysOf(event) === 'F10' && groups.length > 0
    if (group >= 0) show(firstIn(group, groups))
    else if (opensBar) show({ group: 0, item: null })
    return group >= 0 || opensBar
  }
  const onKeyDown = (event: KeyboardEvent) => {
    const isTaken = pressInMenu(event.key) || chooses(event) || opens(event)
    isAltAlone = event.key === 'Alt' && !isTaken
    if (isTaken) event.stopImmediatePropagation()
    if (isTaken || BROWSER_KEYS.has(keysOf(event))) event.preventDefault()
  }
  const onKeyUp = (event: KeyboardEvent) => {
    if (event.key === 'Alt' && isAltAlone && hasAccessKeys) show({ group: 0, item: null })
  }
  const forgetAlt = () => {
    isAltAlone = false
  }
  window.addEventListener('keydown', onKeyDown, true)
  window.addEventListener('keyup', onKeyUp, true)
  window.addEventListener('pointerdown', forgetAlt, true)
  window.addEventListener('blur', forgetAlt)
  window.addEventListener('blur', closeMenu)
}

/** As the menu names them: "Ctrl+Shift+R". */
function keysOf(event: KeyboardEvent): string {
  // On a keyboard of another script the letter is where it would be on a Latin one.
  const letter = event.key > '~' && /^Key[A-Z]$/.test(event.code) ? event.code.slice(3) : event.key
  const key = letter.length === 1 ? letter.toUpperCase() : letter
  const held = [event.ctrlKey && 'Ctrl', event.altKey && 'Alt', event.shiftKey && 'Shift', event.metaKey && 'Cmd']
  return [...held.filter(Boolean), key].join('+')
}
