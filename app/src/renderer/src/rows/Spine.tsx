import type { ReactNode } from 'react'
import './Spine.css'

/** A gutter of labels on a line, with the rows of each beside it. It holds `SpineNode`s. */
export function Spine({ children }: { readonly children: ReactNode }) {
  return <div className="spine">{children}</div>
}

export interface SpineNodeProps {
  readonly label: string
  /** The colour of the label and its dot. */
  readonly tone?: string
  readonly note?: string
  readonly children: ReactNode
}

export function SpineNode({ label, tone, note, children }: SpineNodeProps) {
  return (
    <>
      <div className="spine-label" style={{ color: tone }}>
        <span className="spine-dot" style={{ background: tone }} />
        {label}
        {note && <div className="spine-note">{note}</div>}
      </div>
      <div className="spine-body">{children}</div>
    </>
  )
}
