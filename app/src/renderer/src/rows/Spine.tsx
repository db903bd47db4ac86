import type { CSSProperties, ReactNode } from 'react'
import './Spine.css'

/**
 * A gutter of labels on a line, with the rows of each beside it: a `SpineNode`, then as many `SpineRow`s as it names. All of
 * them are siblings, so that a row which moves to another node stays the same element, with what is open or written in it.
 */
export function Spine({ children }: { readonly children: ReactNode }) {
  return <div className="spine">{children}</div>
}

export interface SpineNodeProps {
  readonly label: string
  /** The colour of the label and its dot. */
  readonly tone?: string
  readonly note?: string
  /** How many `SpineRow`s follow: at least one. */
  readonly rows: number
}

export function SpineNode({ label, tone, note, rows }: SpineNodeProps) {
  return (
    <div className="spine-label" style={{ '--spine-rows': rows, color: tone } as CSSProperties}>
      <span className="spine-dot" style={{ background: tone }} />
      {label}
      {note && <div className="spine-note">{note}</div>}
    </div>
  )
}

export function SpineRow({ children }: { readonly children: ReactNode }) {
  return <div className="spine-body">{children}</div>
}
