import { Fragment } from 'react'
import { MenuLabel } from '../../../components/menu/MenuLabel.tsx'
import { MenuRow } from '../../../components/menu/MenuRow.tsx'
import { MenuSurface } from '../../../components/menu/MenuSurface.tsx'
import type { ToolbarGroup } from './toolbar-plan.ts'

export interface OverflowMenuProps {
  readonly id: string
  readonly labelledBy: string
  readonly groups: readonly ToolbarGroup[]
  /** The actions that are here and not on the row. */
  readonly overflow: readonly string[]
  readonly onClose: () => void
}

export function OverflowMenu({ id, labelledBy, groups, overflow, onClose }: OverflowMenuProps) {
  return (
    <MenuSurface id={id} className="thread-toolbar__menu" role="menu" aria-labelledby={labelledBy}>
      {groups.map(({ label, actions }) => {
        const listed = actions.filter((action) => overflow.includes(action.id))
        if (listed.length === 0) return null
        return (
          <Fragment key={label}>
            <MenuLabel>{label}</MenuLabel>
            {listed.map((action) => (
              <MenuRow
                key={action.id}
                role="menuitem"
                disabled={action.disabled}
                onClick={() => {
                  onClose()
                  action.onSelect()
                }}
              >
                {action.label}
              </MenuRow>
            ))}
          </Fragment>
        )
      })}
    </MenuSurface>
  )
}
