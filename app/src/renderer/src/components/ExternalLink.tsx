import type { CSSProperties, ReactNode } from 'react'
import './ExternalLink.css'

export interface ExternalLinkProps {
  readonly href: string
  readonly style?: CSSProperties
  readonly children: ReactNode
}

/**
 * Opens in the system's browser: the window refuses the new window that this asks for, and passes the address on. A link
 * without a target would ask the application's own window to leave.
 */
export function ExternalLink({ href, style, children }: ExternalLinkProps) {
  return (
    <a className="external-link" href={href} target="_blank" rel="noreferrer" style={style}>
      {children}
    </a>
  )
}
