import type { CSSProperties, ReactNode } from 'react'
import './ExternalLink.css'

export interface ExternalLinkProps {
  readonly href: string
  readonly style?: CSSProperties
  readonly children: ReactNode
}

/** Opens in the system's browser: the window passes on the address of a link that the user clicks. */
export function ExternalLink({ href, style, children }: ExternalLinkProps) {
  return (
    <a className="external-link" href={href} target="_blank" rel="noreferrer" style={style}>
      {children}
    </a>
  )
}
