/*
 * Frames a part of the workspace with a heading, an optional explanation and room for something
 * beside them.
 */
import { type ReactNode, useId } from 'react'
import './Section.css'

export interface SectionProps {
  readonly title: string
  readonly about?: string
  /** At the right of the heading. */
  readonly aside?: ReactNode
  readonly children: ReactNode
}

/** One subject of the workspace. */
export function Section({ title, about, aside, children }: SectionProps) {
  // Ties the section to its heading as its accessible name. A fixed id would clash, as several
  // sections share a page.
  const id = useId()
  return (
    <section className="workspace-section" aria-labelledby={id}>
      <header>
        <div>
          <h3 id={id}>{title}</h3>
          {about && <p>{about}</p>}
        </div>
        {aside}
      </header>
      {children}
    </section>
  )
}
