import type { ReactNode } from 'react'
import './menu.css'

/** The heading of a group of rows. */
export function MenuLabel({ children }: { readonly children: ReactNode }) {
  return <div className="menu-label">{children}</div>
}
