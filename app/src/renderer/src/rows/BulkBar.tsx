import { type ReactNode, useEffect } from 'react'
import { useFocusReturn } from './use-focus-return.ts'
import './BulkBar.css'

export interface BulkBarProps {
  readonly tone?: 'neutral' | 'danger'
  readonly label?: string
  readonly children: ReactNode
}

/** Floats over the end of the view, so that nothing in it moves when the bar comes. */
export function BulkBar({ tone = 'neutral', label = 'Actions on the selected threads', children }: BulkBarProps) {
  const bar = useFocusReturn()
  // It may have come over the row that is worked on by keys.
  useEffect(() => void document.querySelector(':focus-visible')?.scrollIntoView({ block: 'nearest' }), [])
  return (
    <div ref={bar} className="bulk-bar" data-tone={tone}>
      {/* biome-ignore lint/a11y/useSemanticElements: it isn't part of a form */}
      <div className="bulk-bar-inner" role="group" aria-label={label}>
        {children}
      </div>
    </div>
  )
}

export function BulkCount({ children }: { readonly children: ReactNode }) {
  return <span className="bulk-count">{children}</span>
}

/** What has come of something. It takes the room that the buttons leave. */
export function BulkSentence({ isError = false, children }: { readonly isError?: boolean; readonly children: string }) {
  return (
    <span className="bulk-sentence" role={isError ? 'alert' : 'status'}>
      {children}
    </span>
  )
}
