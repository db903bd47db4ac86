import type { ReactNode } from 'react'
import { MenuRow } from '../../../components/menu/MenuRow.tsx'

export interface ChoiceProps {
  readonly checked: boolean
  readonly onPick: () => void
  readonly hint?: string
  /** The route that the choice stands for, by which the release check finds it. */
  readonly routeOption?: string
  readonly children: ReactNode
}

/** One of several in a menu of the header, of which one holds. */
export function Choice({ checked, onPick, hint, routeOption, children }: ChoiceProps) {
  return (
    <MenuRow
      role="menuitemradio"
      tabIndex={-1}
      check={checked}
      aria-checked={checked}
      hint={hint}
      data-route-option={routeOption}
      onClick={onPick}
    >
      {children}
    </MenuRow>
  )
}
