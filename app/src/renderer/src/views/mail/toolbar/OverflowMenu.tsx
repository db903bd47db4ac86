/*
 * Shows the toolbar actions that found no room on the row as a menu, under the labels of their
 * groups. It takes the full groups and picks out the overflowing ids itself, so the menu keeps the
 * groups' order whatever the order of `overflow`.
 */
import { Fragment } from 'react'
import { Menu, type MenuProps } from '../../../components/menu/Menu.tsx'
import { MenuLabel } from '../../../components/menu/MenuLabel.tsx'
import { MenuRow } from '../../../components/menu/MenuRow.tsx'
import type { ToolbarGroup } from './toolbar-plan.ts'

export interface OverflowMenuProps {
  /** What its button gives it. */
  readonly menu: MenuProps
  /**
   * Labels are also the React keys, so no two groups may share one.
   */
  readonly groups: readonly ToolbarGroup[]
  /** The actions that are here and not on the row. */
  readonly overflow: readonly string[]
}

export function OverflowMenu({ menu, groups, overflow }: OverflowMenuProps) {
  return (
    <Menu {...menu} className="thread-toolbar__menu">
      {groups.map(({ label, actions }) => {
        const listed = actions.filter((action) => overflow.includes(action.id))
        // A group that is wholly on the row would otherwise leave a bare label.
        if (listed.length === 0) return null
        return (
          <Fragment key={label}>
            <MenuLabel>{label}</MenuLabel>
            {listed.map((action) => (
              <MenuRow key={action.id} disabled={action.disabled} onClick={action.onSelect}>
                {action.label}
              </MenuRow>
            ))}
          </Fragment>
        )
      })}
    </Menu>
  )
}
