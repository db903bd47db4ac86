import type { ReactNode } from 'react'
import './RowActions.css'

export interface RowActionsProps {
  /** `under` lies over the end of the row, `swap` takes the place of the chip in its `SwapSlot`. */
  readonly variant?: 'under' | 'swap'
  readonly children: ReactNode
}

/** Shows while the row around it, an element with `data-row`, is under the pointer or has the focus. */
export function RowActions({ variant = 'under', children }: RowActionsProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: it isn't part of a form
    <div
      className={variant === 'under' ? 'row-actions' : 'row-swap-actions'}
      role="group"
      aria-label="Actions on this thread"
    >
      {children}
    </div>
  )
}

/** Holds a chip and the `swap` actions that replace it. */
export function SwapSlot({ children }: { readonly children: ReactNode }) {
  return <div className="row-swap">{children}</div>
}
