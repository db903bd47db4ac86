import type { ReactNode } from 'react'
import './chip.css'

/** A key, as its label is printed on the keyboard. */
export function Keycap({ children }: { readonly children: ReactNode }) {
  return (
    <kbd className="chip" data-tone="key">
      {children}
    </kbd>
  )
}
