import type { ReactNode, RefObject } from 'react'
import { SidebarIcon } from '../../../components/icons/SidebarIcon.tsx'
import { Menu } from '../../../components/menu/Menu.tsx'
import { useMenuButton } from '../../../components/menu/use-menu-button.ts'
import './HeaderMenu.css'

export interface HeaderMenuProps {
  readonly label: string
  /** For readers, where the label alone says too little. */
  readonly name?: string
  /** The edge of the button that the panel lines up with. */
  readonly align?: 'start' | 'end'
  /** For an owner who moves the focus to the button. */
  readonly trigger?: RefObject<HTMLButtonElement | null>
  /** The rows. */
  readonly children: ReactNode
}

/** A button with a menu under it. */
export function HeaderMenu({ label, name, align = 'start', trigger, children }: HeaderMenuProps) {
  const { isOpen, button, menu } = useMenuButton(trigger)
  return (
    <div className="inbox-header-menu" data-align={align}>
      <button type="button" {...button} className="inbox-header-menu__button" aria-label={name}>
        {label}
        <SidebarIcon name="chevron" size={12} />
      </button>
      {isOpen && (
        <Menu {...menu} className="inbox-menu">
          {children}
        </Menu>
      )}
    </div>
  )
}
