import { useLayoutEffect, useRef } from 'react'
import type { ComposeDraftView } from '#shared/views/compose.ts'
import { Button } from '../components/Button.tsx'
import { sentLine } from './rules/send-status.ts'

export interface SentLineProps {
  readonly draft: ComposeDraftView
  readonly onClose?: () => void
}

/** What is left of a composer whose draft has gone out. */
export function SentLine({ draft, onClose }: SentLineProps) {
  const line = useRef<HTMLDivElement>(null)
  const closeButton = useRef<HTMLButtonElement>(null)
  useLayoutEffect(() => {
    if (document.activeElement !== document.body) return // the user has gone on to something else
    const target = closeButton.current ?? line.current?.closest<HTMLElement>('.composer')
    target?.focus()
  }, [])
  return (
    <div ref={line} className="composer__line">
      <p role="status">{sentLine(draft)}</p>
      {onClose && (
        <Button ref={closeButton} onClick={() => onClose()}>
          Close
        </Button>
      )}
    </div>
  )
}
