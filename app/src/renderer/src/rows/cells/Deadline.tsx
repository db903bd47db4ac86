import type { ReactNode } from 'react'
import { Pill } from '../../components/Pill.tsx'
import { deadlineTone } from './deadline-tone.ts'

export interface DeadlineProps {
  readonly at: string | null
  readonly now?: Date
  /** How the screen writes it. */
  readonly children: ReactNode
}

export function Deadline({ at, now, children }: DeadlineProps) {
  return <Pill tone={deadlineTone(at, now)}>{children}</Pill>
}
