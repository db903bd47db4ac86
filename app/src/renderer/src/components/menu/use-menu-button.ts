import { type MouseEvent, type RefObject, useId, useRef, useState } from 'react'
import { firstClick } from '../first-click.ts'
import type { MenuProps } from './Menu.tsx'

export interface MenuButton {
  readonly isOpen: boolean
  /** For the button. */
  readonly button: {
    readonly ref: RefObject<HTMLButtonElement | null>
    readonly id: string
    readonly 'aria-haspopup': 'menu'
    readonly 'aria-expanded': boolean
    readonly 'aria-controls': string | undefined
    readonly onClick: (event: MouseEvent) => void
  }
  /** For the menu, which is drawn while it is open. */
  readonly menu: Pick<MenuProps, 'id' | 'aria-labelledby' | 'opener' | 'onClose'>
}

/**
 * A button with a menu of its own:
 *
 *     const { isOpen, button, menu } = useMenuButton()
 *     <button type="button" {...button}>Sort</button>
 *     {isOpen && <Menu {...menu}>…</Menu>}
 *
 * An owner who moves the focus to the button hands in its ref.
 */
export function useMenuButton(given?: RefObject<HTMLButtonElement | null>): MenuButton {
  const id = useId()
  const own = useRef<HTMLButtonElement>(null)
  const [isOpen, setIsOpen] = useState(false)
  const ref = given ?? own
  return {
    isOpen,
    button: {
      ref,
      id: `${id}-button`,
      'aria-haspopup': 'menu',
      'aria-expanded': isOpen,
      'aria-controls': isOpen ? id : undefined,
      onClick: firstClick(() => setIsOpen(!isOpen)),
    },
    menu: { id, 'aria-labelledby': `${id}-button`, opener: ref, onClose: () => setIsOpen(false) },
  }
}
