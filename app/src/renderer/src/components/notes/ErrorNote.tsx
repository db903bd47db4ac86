import type { ReactNode } from 'react'
import './notes.css'

/** What went wrong, read out at once. A control that mends it stands inside, after the sentence. */
export function ErrorNote({ children }: { readonly children: ReactNode }) {
  return (
    <p className="note note--error" role="alert">
      {children}
    </p>
  )
}
