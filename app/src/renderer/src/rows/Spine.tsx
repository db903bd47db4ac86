import { createContext, type ReactNode, use, useLayoutEffect, useRef, useState } from 'react'
import { IsNear, type NearRows, nearRows } from './near-rows.ts'
import './Spine.css'

const Rows = createContext<NearRows | null>(null)

/** A gutter of labels on a line, with the rows of each beside it. It holds `SpineRow`s, a thousand if need be. */
export function Spine({ children }: { readonly children: ReactNode }) {
  const list = useRef<HTMLDivElement>(null)
  const [rows] = useState(() => nearRows(() => list.current))
  useLayoutEffect(() => rows.follow(), [rows])
  useLayoutEffect(() => rows.look())
  return (
    <div ref={list} className="spine">
      <Rows value={rows}>{children}</Rows>
    </div>
  )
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
 * or written in it. What it holds can ask `IsNear`.
 */
export function SpineRow({ node, children }: SpineRowProps) {
  const row = useRef<HTMLDivElement>(null)
  const rows = use(Rows)
  const [isNear, setNear] = useState(false)
  const [height, setHeight] = useState<number>()
  useLayoutEffect(() => {
    if (!row.current || !rows) return
    return rows.add(row.current, (isNow) => {
      setHeight(isNow ? undefined : row.current?.offsetHeight) // what is below stays where it is
      setNear(isNow)
    })
  }, [rows])
  return (
    <div
      ref={row}
      className="spine-row"
      data-begins={node !== undefined}
      data-near={isNear}
      style={{ minHeight: height }}
    >
      {node && <SpineNode {...node} />}
      <div className="spine-body">
        <IsNear value={isNear}>{children}</IsNear>
      </div>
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
