import { type FocusEvent, type ReactNode, type RefObject, useId, useRef, useState } from 'react'
import { dismissMenu } from '../../../components/context-menu/dismiss-menu.ts'
import { SidebarIcon } from '../../../components/icons/SidebarIcon.tsx'
import { MenuPanel } from './MenuPanel.tsx'
import './HeaderMenu.css'

export interface HeaderMenuProps {
  readonly label: string
  /** For readers, where the label alone says too little. */
  readonly name?: string
  /** The edge of the button that the panel lines up with. */
  readonly align?: 'start' | 'end'
  /** For an owner who moves the focus to the button. */
  readonly trigger?: RefObject<HTMLButtonElement | null>
  /** The rows. `close` gives the focus back to the button. */
  readonly children: (close: () => void) => ReactNode
}

/** A button with a menu under it, which closes as soon as the focus is elsewhere. */
export function HeaderMenu({ label, name, align = 'start', trigger, children }: HeaderMenuProps) {
  const id = useId()
  const own = useRef<HTMLButtonElement>(null)
  const button = trigger ?? own
  const [isOpen, setIsOpen] = useState(false)
  const hide = () => setIsOpen(false)
  const close = () => dismissMenu(button.current, hide)
  const leave = ({ currentTarget, relatedTarget }: FocusEvent) => {
    if (!currentTarget.contains(relatedTarget)) hide()
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only hears where the focus goes
    <div className="inbox-header-menu" data-align={align} onBlur={leave}>
      <button
        ref={button}
        id={`${id}-trigger`}
        type="button"
        className="inbox-header-menu__button"
        aria-label={name}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        aria-controls={isOpen ? id : undefined}
        onClick={() => setIsOpen(!isOpen)}
      >
        {label}
        <SidebarIcon name="chevron" size={12} />
      </button>
      {isOpen && (
        <MenuPanel id={id} button={button} onClose={close} onLeave={hide}>
          {children(close)}
        </MenuPanel>
      )}
    </div>
  )
}
