import type { ReactNode } from 'react'
import './ViewHeader.css'

export interface ViewHeaderProps {
  readonly title: string
  /** One line beside the title. */
  readonly meta?: string
  /** What the user finds by opening that line. */
  readonly metaMore?: string
  readonly actions?: ReactNode
}

/** The one top heading of a view. */
export function ViewHeader({ title, meta, metaMore, actions }: ViewHeaderProps) {
  return (
    <header className="view-header">
      <div className="view-header__titles">
        <h1 className="view-header__title">{title}</h1>
        {meta && <Meta text={meta} more={metaMore} />}
      </div>
      {actions && <div className="view-header__actions">{actions}</div>}
    </header>
  )
}

function Meta({ text, more }: { text: string; more: string | undefined }) {
  if (!more) return <p className="view-header__meta">{text}</p>
  return (
    <details className="view-header__meta">
      <summary>{text}</summary>
      <p className="view-header__more">{more}</p>
    </details>
  )
}
