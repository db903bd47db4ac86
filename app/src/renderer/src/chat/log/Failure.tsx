/*
 * Shows a sentence about what failed, with whatever the caller nests below it as the way on, or
 * nothing.
 */
import type { ReactNode } from 'react'
import './Failure.css'

export interface FailureProps {
  readonly sentence: string
  /** The way on. */
  readonly children?: ReactNode
}

export function Failure({ sentence, children }: FailureProps) {
  return (
    <div className="chat-failure">
      <p className="selectable">{sentence}</p>
      {children}
    </div>
  )
}
