import type { ComponentProps } from 'react'
import './menu.css'

/** The panel of a menu. It only draws: where it stands, what closes it and its keys belong to the menu that uses it. */
export function MenuSurface({ className, ...rest }: ComponentProps<'div'>) {
  return <div {...rest} className={['app-menu-surface', className].filter(Boolean).join(' ')} />
}
