import type { MenuGroup, MenuItem } from '../desktop.ts'
import type { PageMenu, PageMenuItem } from '../page/messages.ts'
import { type MenuWork, ROLES } from './menu-roles.ts'

/** The application's menu as a window draws it, and what its items do: an item's id is its place among them. */
export interface MenuPlan {
  readonly drawn: PageMenu
  readonly works: readonly MenuWork[]
}

export function planMenu(menu: readonly MenuGroup[]): MenuPlan {
  const works: MenuWork[] = []
  const keys: Record<string, number> = {}
  const drawnItem = (item: MenuItem): PageMenuItem => {
    if (item.kind === 'separator') return item
    const work = workOf(item)
    const id = works.push(work) - 1
    if (work.accelerator && !work.isEngineKey) keys[inOrder(work.accelerator)] = id
    return { kind: 'command', id, label: work.label, keys: work.accelerator }
  }
  const groups = menu.map(({ label, items }) => ({ label, items: items.map(drawnItem) }))
  return { drawn: { groups, keys }, works }
}

function workOf(item: Exclude<MenuItem, { kind: 'separator' }>): MenuWork {
  if (item.kind === 'command') {
    const { label, accelerator = '' } = item
    const run = () => {
      item.choose() // its failure is the application's
    }
    return { label, accelerator, run }
  }
  const usual = ROLES[item.role]
  const { label = usual.label, accelerator = usual.accelerator } = item
  return { ...usual, label, accelerator, isEngineKey: usual.isEngineKey && accelerator === usual.accelerator }
}

/** As a window names the keys that are pressed: "shift+ctrl+r" is "Ctrl+Shift+R". */
function inOrder(accelerator: string): string {
  const parts = accelerator.split('+')
  const key = parts.at(-1) ?? ''
  const held = ['Ctrl', 'Alt', 'Shift', 'Cmd'].filter((name) =>
    parts.some((part) => part.toLowerCase() === name.toLowerCase()),
  )
  return [...held, key.length === 1 ? key.toUpperCase() : key].join('+')
}
