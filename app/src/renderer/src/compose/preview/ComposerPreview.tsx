import { useId, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { tabsAsSent } from '#shared/compose/signature.ts'
import type { ComposePreviewView } from '#shared/views/compose.ts'
import { QuietButton } from '../../components/QuietButton.tsx'
import { useReading } from '../../hooks/use-reading.ts'
import { useWindowReturn } from '../../hooks/use-window-return.ts'
import { previewLine, previewReveal } from './preview-rules.ts'
import './ComposerPreview.css'

export interface ComposerPreviewProps {
  readonly draftId: string
  /** Null where no signature can be written. */
  readonly onAddSignature: (() => void) | null
}

/**
 * What Send adds below the typed words, the only place to see it before. The send doesn't need this line, so without an
 * answer there is none.
 */
export function ComposerPreview({ draftId, onAddSignature }: ComposerPreviewProps) {
  const [preview, setPreview] = useState<ComposePreviewView | null>(null)
  const [isOpen, setIsOpen] = useState(false)
  const summary = useRef<HTMLElement>(null)
  const summaryId = useId()
  const { refresh } = useReading({
    subject: draftId,
    read: () => window.tolvane.composePreview(draftId),
    onRead: setPreview,
    onFailure: () => setPreview(null),
  })
  useWindowReturn(refresh) // perhaps from writing a signature
  if (!preview) return <div className="composer-preview" />

  const { text, offerSignature, expandable, note } = previewLine(preview)
  const toggle = () => {
    flushSync(() => setIsOpen(!isOpen)) // only what is shown can be scrolled to
    if (isOpen) return
    refresh()
    if (summary.current) reveal(summary.current)
  }
  return (
    <div className="composer-preview">
      <p className="composer-preview__line">
        {expandable ? (
          <QuietButton expanded={isOpen} controls={summaryId} onClick={toggle}>
            {text}
          </QuietButton>
        ) : (
          text
        )}
        {offerSignature && onAddSignature && (
          <>
            <span aria-hidden="true">·</span>
            <QuietButton onClick={onAddSignature}>Add a signature</QuietButton>
          </>
        )}
      </p>
      {expandable && (
        <section
          ref={summary}
          id={summaryId}
          className="composer-preview__summary selectable"
          aria-label="Added below"
          hidden={!isOpen}
        >
          {note && <p className="composer-preview__note">{note}</p>}
          {!offerSignature && <p>{tabsAsSent(preview.signature)}</p>}
          {preview.quoteHeader !== null && (
            <blockquote>
              <p>{preview.quoteHeader}</p>
              {preview.quoteExcerpt && <p>{tabsAsSent(preview.quoteExcerpt)}</p>}
            </blockquote>
          )}
        </section>
      )}
    </div>
  )
}

function reveal(summary: HTMLElement): void {
  const foot = summary.closest('.composer')?.querySelector('.composer__foot')
  const isStill = window.matchMedia?.('(prefers-reduced-motion: reduce)').matches ?? false
  const { scrollMarginBottom, options } = previewReveal(foot?.getBoundingClientRect().height ?? 0, isStill)
  summary.style.scrollMarginBottom = `${scrollMarginBottom}px`
  summary.scrollIntoView(options)
}
