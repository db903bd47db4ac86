import type { ReactNode } from 'react'
import './notes.css'

export interface ErrorNoteProps {
  /** It stays in view while the page scrolls, for whoever acts far down on it. Its parent has to be as high as that page. */
  readonly stays?: boolean
  readonly children: ReactNode
}

/** What went wrong, read out at once. A control that mends it stands inside, after the sentence. */
export function ErrorNote({ stays = false, children }: ErrorNoteProps) {
  return (
    <p className="note note--error" role="alert" data-stays={stays}>
      {children}
    </p>
  )
}
