import type { ReactNode } from 'react'
import './Spine.css'

/** A gutter of labels on a line, with the rows of each beside it. It holds `SpineRow`s. */
export function Spine({ children }: { readonly children: ReactNode }) {
  return <div className="spine">{children}</div>
}

export interface SpineNodeProps {
  readonly label: string
  /** The colour of the label and its dot. */
  readonly tone?: string
  readonly note?: string
}

export interface SpineRowProps {
  /** Begins with this row. */
  readonly node?: SpineNodeProps
  readonly children: ReactNode
}

/**
 * All rows are siblings, whatever their node. So one that moves to another node stays the same element, with all that is open
 * or written in it.
 */
export function SpineRow({ node, children }: SpineRowProps) {
  return (
    <div className="spine-row">
      {node && <SpineNode {...node} />}
      <div className="spine-body">{children}</div>
    </div>
  )
}

function SpineNode({ label, tone, note }: SpineNodeProps) {
  return (
    <div className="spine-label" style={{ color: tone }}>
      <span className="spine-dot" style={{ background: tone }} />
      {label}
      {note && <div className="spine-note">{note}</div>}
    </div>
  )
}
