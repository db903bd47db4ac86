/*
 * Gives rows a sample context menu. `props` go on each element that should have it and report
 * where it was asked for, `menu` has to be rendered by the caller, and `chosen` tells what was
 * picked. One menu serves all the rows, and picking an item changes nothing but that text.
 */
import { type ReactNode, useState } from 'react'
import { ContextMenu } from '../src/components/context-menu/ContextMenu.tsx'
import { type MenuAnchor, type Menuable, menuable } from '../src/components/context-menu/menu-anchor.ts'
import type { MenuAction, MenuItem } from '../src/components/menu/menu-items.ts'

interface RowMenu {
  /** For every element that has the menu. */
  readonly props: Menuable
  readonly menu: ReactNode
  readonly chosen: string
}

export function useRowMenu(): RowMenu {
  const [at, setAt] = useState<MenuAnchor | null>(null)
  const [chosen, setChosen] = useState('nothing yet')
  // While `at` is null there is nothing to render, and closing sets it back to null.
  const menu = at && <ContextMenu at={at} items={itemsFor(setChosen)} onClose={() => setAt(null)} />
  return { props: menuable(setAt), menu, chosen }
}

function itemsFor(choose: (label: string) => void): MenuItem[] {
  // The label serves as the id too, so no two items may share one. `more` comes last and can
  // replace any default.
  const item = (label: string, more: Partial<MenuAction> = {}): MenuItem => {
    return { kind: 'item', id: label, label, disabled: false, run: () => choose(label), ...more }
  }
  return [
    item('Read', { hint: 'Enter' }),
    item('Write a reply', { hint: 'r' }),
    item('Done', { hint: 'e', note: 'Marks the thread handled. Reversible.' }),
    { kind: 'separator', id: 'verdict-rule' },
    { kind: 'label', id: 'verdict', text: 'Was the Reviewer right?' },
    item('Right', { check: true }),
    item('Wrong', { check: false }),
    { kind: 'separator', id: 'last-rule' },
    item('Undo the last change', { disabled: true, note: 'Nothing was changed here yet.' }),
    item('Hide thread', { danger: true }),
  ]
}
