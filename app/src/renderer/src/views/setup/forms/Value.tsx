import type { ReactNode } from 'react'
import './IdForm.css'

/** A text to copy into a provider's console. */
export function Value({ children }: { readonly children: ReactNode }) {
  return <span className="id-form__value selectable">{children}</span>
}
