/*
 * Draws short content as a chip and hands its tone on as `data-tone`, which is `default` when the
 * caller names none.
 */
import type { ReactNode } from 'react'
import './chip.css'

export interface PillProps {
  readonly tone?: 'default' | 'accent' | 'decision' | 'waiting'
  /** For a state whose name doesn't explain itself. */
  readonly title?: string
  readonly children: ReactNode
}

export function Pill({ tone = 'default', title, children }: PillProps) {
  return (
    <span className="chip" data-tone={tone} title={title}>
      {children}
    </span>
  )
}
