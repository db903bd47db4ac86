/*
 * Draws a message in place of missing content, with a detail line and an action beneath it, each
 * left out with its wrapper when it isn't given.
 */
import type { ReactNode } from 'react'
import './EmptyState.css'

export interface EmptyStateProps {
  /** Why there is nothing. */
  readonly title: string
  /** What would fill it. */
  readonly detail?: string
  readonly action?: ReactNode
}

export function EmptyState({ title, detail, action }: EmptyStateProps) {
  return (
    <div className="empty-state">
      <p className="empty-state__title">{title}</p>
      {detail && <p className="empty-state__detail">{detail}</p>}
      {action && <div className="empty-state__action">{action}</div>}
    </div>
  )
}
