import { type CSSProperties, type KeyboardEvent, type ReactNode, useEffect, useLayoutEffect } from 'react'
import { createPortal } from 'react-dom'
import type { MenuAnchor } from '../../components/context-menu/menu-anchor.ts'
import { focusStops, trapTab } from '../../components/dialog/focus-stops.ts'
import { useKeptFocus } from '../../hooks/use-kept-focus.ts'
import { useFocusReturn } from '../use-focus-return.ts'
import { RowConnector } from './RowConnector.tsx'
import { useBoxAtRow } from './use-box-at-row.ts'
import { useEscapeFromRow } from './use-escape-from-row.ts'
import { useTabFromRow } from './use-tab-from-row.ts'
import './MailAnchorSurface.css'

export interface MailAnchorSurfaceProps {
  /** Where its menu was opened. The panel belongs to the row, `element`, wherever the pointer was. */
  readonly at: MenuAnchor
  readonly subject?: string
  /** What the panel is, in a word. */
  readonly surfaceLabel: string
  readonly ariaLabel: string
  /** `dialog` for a form: it takes the focus and keeps Tab inside. */
  readonly role?: 'region' | 'dialog'
  /** In px. */
  readonly width?: number
  readonly dismissible?: boolean
  /** The owner removes the panel then. Also called when its row has left the page, but never for a form: see below. */
  readonly onDismiss: () => void
  readonly children: ReactNode
}

/**
 * A panel that has grown out of a row: what came of its menu, or a form about it. It follows the row and goes with it. A form
 * stays until the user closes it, since a row can leave at any moment and would take along what is being typed.
 */
export function MailAnchorSurface(props: MailAnchorSurfaceProps) {
  const { at, subject, surfaceLabel, ariaLabel, role = 'region', width = 420, onDismiss, children } = props
  const { dismissible = true } = props
  const row = at.element instanceof HTMLElement ? at.element : undefined
  const focused = at.focusTarget instanceof HTMLElement ? at.focusTarget : row // a card has it on a button inside
  const isForm = role === 'dialog'
  const title = subject || '(no subject)'
  const panel = useFocusReturn(() => (row?.isConnected ? row : null))
  const box = useBoxAtRow({
    row,
    panel,
    onNoPlace() {
      if (!isForm || !box) onDismiss()
    },
  })
  const isPlaced = box !== null
  useKeptFocus(panel)
  useTabFromRow(isForm ? undefined : focused, panel)
  useEscapeFromRow(isForm || !dismissible ? undefined : focused, onDismiss)

  useLayoutEffect(() => (row?.isConnected ? markRow(row) : undefined), [row])
  useEffect(() => {
    const isInside = panel.current?.contains(document.activeElement) // a field of the form may have taken it
    if (isForm && isPlaced && panel.current && !isInside) focusStops(panel.current)[0]?.focus()
  }, [isForm, isPlaced, panel])

  const pressKey = (event: KeyboardEvent) => {
    event.stopPropagation() // the rows behind answer single letters
    if (isForm) trapTab(event, panel.current)
    if (event.key !== 'Escape' || !dismissible || event.nativeEvent.isComposing) return
    event.preventDefault()
    onDismiss()
  }
  const place = box && {
    top: box.top,
    left: box.left,
    maxHeight: isForm ? `min(${box.maxHeight}px, 100vh - 24px)` : undefined,
    '--mail-attached-tail-x': `${box.tailX - box.left}px`,
  }
  return createPortal(
    <>
      <RowConnector box={box} className="mail-attached-connector" />
      {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useAriaPropsSupportedByRole: both roles allow it */}
      <div
        ref={panel}
        className="mail-attached"
        style={{ width, ...place } as CSSProperties}
        role={role}
        aria-label={ariaLabel}
        data-ready={isPlaced || undefined}
        data-side={box?.side}
        data-handles-escape="true"
        tabIndex={-1}
        onKeyDown={pressKey}
      >
        <header className="mail-attached__head">
          <span className="mail-attached__subject" title={title} dir="auto">
            {title}
          </span>
          <span className="mail-attached__label">{surfaceLabel}</span>
          {dismissible && (
            <button
              type="button"
              className="mail-attached__close"
              aria-label={`Close ${surfaceLabel} for ${title}`}
              onClick={onDismiss}
            >
              ✕
            </button>
          )}
        </header>
        {children}
      </div>
    </>,
    document.body,
  )
}

const OPEN_PANELS = 'data-mail-overlay-anchor'

/** The row shows how many panels belong to it. Returns what takes this one off. */
function markRow(row: Element): () => void {
  const change = (by: number) => {
    const count = Number(row.getAttribute(OPEN_PANELS)) + by
    if (count > 0) row.setAttribute(OPEN_PANELS, String(count))
    else row.removeAttribute(OPEN_PANELS)
  }
  change(1)
  return () => change(-1)
}
