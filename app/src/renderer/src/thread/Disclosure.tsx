import { type ReactNode, startTransition, type ToggleEvent, useState } from 'react'

export interface DisclosureProps {
  readonly className: string
  readonly summary: ReactNode
  readonly isMine?: boolean
  readonly startsOpen?: boolean
  readonly children: ReactNode
}

/** What it holds is drawn only while it is open: in a long conversation that is far more than what shows. */
export function Disclosure({ className, summary, isMine, startsOpen = false, children }: DisclosureProps) {
  const [isOpen, setIsOpen] = useState(startsOpen)
  const follow = ({ currentTarget: { open } }: ToggleEvent<HTMLDetailsElement>) => {
    startTransition(() => setIsOpen(open)) // the window goes on while a long message is drawn
  }
  return (
    <details className={className} data-mine={isMine} open={startsOpen} onToggle={follow}>
      <summary>{summary}</summary>
      {isOpen && children}
    </details>
  )
}
