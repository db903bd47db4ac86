import menuStyle from './menu.css?inline'
import { firstIn, type MenuPlace, stepFor } from './menu-place.ts'
import type { PageMenuGroup, PageMenuItem } from './messages.ts'

interface MenuRequest {
  readonly groups: readonly PageMenuGroup[]
  readonly place: MenuPlace
  /** Where the list of the only group opens. Null for a bar of all groups at the window's upper edge. */
  readonly point: { readonly x: number; readonly y: number } | null
  choose(id: number): void
}

let shown: Menu | null = null

export function showMenu(request: MenuRequest): void {
  closeMenu()
  shown = new Menu(request)
}

export function closeMenu(): void {
  shown?.close()
}

/** False when no menu is open to take the key. */
export function pressInMenu(key: string): boolean {
  if (!shown?.isOpen) return false
  shown.press(key)
  return true
}

/**
 * A menu drawn over the page. It takes no focus: text stays selected, the page notices nothing, and its keys come from
 * outside; a reader is told where they lead. It lies in a closed shadow tree, which no script of the page reaches. Of the
 * page's styles it takes over the colours.
 */
class Menu {
  readonly #request: MenuRequest
  readonly #host = document.createElement('tolvane-menu')
  readonly #frame: HTMLElement
  readonly #said = element('said')
  #place: MenuPlace

  constructor(request: MenuRequest) {
    this.#request = request
    this.#place = request.place
    this.#frame = element(request.point ? 'popup' : 'bar')
    this.#frame.role = request.point ? 'presentation' : 'menubar'
    this.#said.ariaLive = 'polite'
    const style = new CSSStyleSheet()
    style.replaceSync(menuStyle)
    const root = this.#host.attachShadow({ mode: 'closed' })
    root.adoptedStyleSheets = [style]
    root.append(this.#frame, this.#said)
    this.#host.style.cssText = 'all: initial; position: fixed; inset: 0' // stronger than the page's rules
    this.#host.popover = 'manual' // above all that the page draws
    this.#keepMouse()
    document.documentElement.append(this.#host)
    this.#host.showPopover()
    this.#draw()
    if (request.point) this.#moveTo(request.point.x, request.point.y)
  }

  get isOpen(): boolean {
    return this.#host.isConnected
  }

  close(): void {
    this.#host.remove()
  }

  press(key: string): void {
    const step = stepFor(key, this.#place, this.#request.groups)
    if (step === 'close') this.close()
    else if (step === 'choose') this.#choose()
    else this.#goTo(step)
  }

  #choose(): void {
    const chosen = this.#current()
    this.close()
    if (chosen?.kind === 'command') this.#request.choose(chosen.id)
  }

  #current(): PageMenuItem | undefined {
    return this.#request.groups[this.#place.group]?.items[this.#place.item ?? -1]
  }

  #goTo(place: MenuPlace): void {
    if (place.group === this.#place.group && place.item === this.#place.item) return
    this.#place = place
    this.#draw()
  }

  #draw(): void {
    const { groups } = this.#request
    this.#frame.replaceChildren(...groups.map((group, index) => this.#drawnGroup(group, index)))
    this.#said.textContent = this.#wordsAt(this.#place)
  }

  #wordsAt({ group, item }: MenuPlace): string {
    const { label = '', items = [] } = this.#request.groups[group] ?? {}
    if (item === null) return `${plain(label)}, menu`
    const current = items[item]
    return current?.kind === 'command' ? [current.label, current.keys].filter(Boolean).join(', ') : ''
  }

  #drawnGroup(group: PageMenuGroup, index: number): HTMLElement {
    const isListed = this.#place.group === index && this.#place.item !== null
    const drawn = element('group')
    if (group.label) drawn.append(this.#drawnName(group.label, index, isListed))
    if (!isListed) return drawn
    const list = element('list', ...group.items.map((item, at) => this.#drawnItem(item, index, at)))
    list.role = 'menu'
    list.ariaLabel = plain(group.label) || null
    drawn.append(list)
    return drawn
  }

  #drawnName(label: string, index: number, isListed: boolean): HTMLElement {
    const open = () => this.#goTo(firstIn(index, this.#request.groups))
    const name = element('name', ...underlined(label))
    name.dataset.current = String(this.#place.group === index)
    name.role = 'menuitem'
    name.ariaLabel = plain(label) // the underlined letter would be read as a word of its own
    name.ariaHasPopup = 'menu'
    name.ariaExpanded = String(isListed)
    name.onpointermove = () => this.#place.item !== null && !isListed && open()
    name.onclick = (event) => {
      event.stopPropagation()
      if (isListed) this.close()
      else open()
    }
    return name
  }

  #drawnItem(item: PageMenuItem, group: number, at: number): HTMLElement {
    if (item.kind === 'separator') {
      const rule = element('separator')
      rule.role = 'separator'
      return rule
    }
    const drawn = element('item', element('label', item.label), element('keys', item.keys))
    drawn.role = 'menuitem'
    drawn.dataset.current = String(this.#place.item === at)
    drawn.onpointermove = () => this.#goTo({ group, item: at })
    drawn.onclick = (event) => {
      event.stopPropagation()
      this.#place = { group, item: at }
      this.#choose()
    }
    return drawn
  }

  /** The host covers the window, so that the page hears of no click while the menu is open. */
  #keepMouse(): void {
    const keep = (event: Event) => {
      event.stopPropagation()
      event.preventDefault() // the focus stays where it is
    }
    for (const type of ['pointerdown', 'mousedown', 'mouseup', 'contextmenu']) this.#host.addEventListener(type, keep)
    this.#host.addEventListener('click', (event) => {
      event.stopPropagation()
      this.close()
    })
  }

  #moveTo(x: number, y: number): void {
    const { width, height } = this.#frame.getBoundingClientRect()
    this.#frame.style.left = `${Math.max(0, Math.min(x, innerWidth - width))}px`
    this.#frame.style.top = `${Math.max(0, Math.min(y, innerHeight - height))}px`
  }
}

function element(className: string, ...children: (Node | string)[]): HTMLElement {
  const made = document.createElement('div')
  made.className = className
  made.append(...children)
  return made
}

function plain(label: string): string {
  return label.replace('&', '')
}

/** "&File" with its first letter underlined. */
function underlined(label: string): (Node | string)[] {
  const [before = '', after = ''] = label.split('&')
  const letter = document.createElement('u')
  letter.textContent = after.slice(0, 1)
  return [before, letter, after.slice(1)]
}
