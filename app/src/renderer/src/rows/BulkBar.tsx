import { type ReactNode, useEffect } from 'react'
import { useFocusReturn } from './use-focus-return.ts'
import './BulkBar.css'

export interface BulkBarProps {
  readonly tone?: 'neutral' | 'danger'
  readonly label?: string
  /** It belongs to a list that is worked by keys, which takes the focus when the bar goes. */
  readonly isOfList?: boolean
  readonly children: ReactNode
}

/** Floats over the end of the view, so that nothing in it moves when the bar comes. */
export function BulkBar(props: BulkBarProps) {
  const { tone = 'neutral', label = 'Actions on the selected threads', isOfList = false, children } = props
  const bar = useFocusReturn(isOfList ? null : undefined)
  useEffect(() => {
    if (bar.current) uncover(bar.current)
  }, [bar])
  return (
    <div ref={bar} className="bulk-bar" data-tone={tone}>
      {/* biome-ignore lint/a11y/useSemanticElements: it isn't part of a form */}
      <div className="bulk-bar-inner" role="group" aria-label={label}>
        {children}
      </div>
    </div>
  )
}

/** The bar may have come over what is worked on by keys. What the user has scrolled away from stays away. */
function uncover(bar: HTMLElement): void {
  const focused = document.querySelector(':focus-visible')
  const place = focused?.getBoundingClientRect()
  const isBehind = place && place.bottom > bar.getBoundingClientRect().top && place.top < window.innerHeight
  if (isBehind) focused?.scrollIntoView({ block: 'nearest' })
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
