import { type ComponentProps, type KeyboardEvent, type MouseEvent, type RefObject, useRef } from 'react'
import { createPortal } from 'react-dom'
import { useDoubleClicks } from '../../hooks/use-double-clicks.ts'
import { trapTab } from './focus-stops.ts'
import type { Exit } from './use-exit.ts'
import { useModalLayer } from './use-modal-layer.ts'
import './modal-layer.css'

/** The name of the exit in the style sheet. */
export const LAYER_EXIT = 'modal-backdrop-out'

export interface ModalLayerProps extends ComponentProps<'div'> {
  readonly panel: RefObject<HTMLDivElement | null>
  readonly exit: Exit
  readonly backdropClass?: string
  /** Brings the focus into the panel. */
  readonly takeFocus: () => void
  /** See `useModalLayer`. */
  readonly isDrawnFirst?: boolean
  /** A press that begins on the darkened window, wherever it ends. */
  readonly onPressBeside: (event: MouseEvent) => void
}

/** A panel over the darkened window, such as `Dialog` draws. Keys pressed inside never reach what lies behind. */
export function ModalLayer(props: ModalLayerProps) {
  const {
    panel,
    exit,
    backdropClass = '',
    takeFocus,
    isDrawnFirst,
    onPressBeside,
    className = '',
    onKeyDown,
    children,
    ...rest
  } = props
  const backdrop = useRef<HTMLDivElement>(null)
  useModalLayer(backdrop, takeFocus, isDrawnFirst)
  const clicks = useDoubleClicks() // the second one may be of those that opened the panel
  const pressKey = (event: KeyboardEvent<HTMLDivElement>) => {
    event.stopPropagation()
    trapTab(event, panel.current)
    onKeyDown?.(event)
  }
  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape and the close button do the same
    <div
      ref={backdrop}
      className={`thread-modal-backdrop ${backdropClass}`.trimEnd()}
      data-closing={exit.isClosing}
      onAnimationEnd={exit.onAnimationEnd}
      onMouseDown={(event) => event.target === event.currentTarget && onPressBeside(event)}
      {...clicks}
    >
      <div
        {...rest}
        ref={panel}
        className={`thread-modal-panel ${className}`}
        role="dialog"
        aria-modal="true"
        tabIndex={-1}
        onKeyDown={pressKey}
      >
        {children}
      </div>
    </div>,
    document.body,
  )
}
