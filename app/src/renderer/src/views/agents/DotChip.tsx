import type { ReactNode } from 'react'
import { Dot } from '../../components/Dot.tsx'
import './DotChip.css'

export interface DotChipProps {
  /** Of the dot. */
  readonly color: string
  readonly title?: string
  readonly children: ReactNode
}

/** Says how something stands. It can't be pressed. */
export function DotChip({ color, title, children }: DotChipProps) {
  return (
    <span className="dot-chip" title={title}>
      <Dot color={color} />
      {children}
    </span>
  )
}
