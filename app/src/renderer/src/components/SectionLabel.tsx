import type { CSSProperties, ReactNode } from 'react'
import './SectionLabel.css'

/** The class for the type of every group label, whatever element it stands in. */
export const SECTION_LABEL_TYPE = 'section-label-type'

export interface SectionLabelProps {
  readonly style?: CSSProperties
  readonly children: ReactNode
}

/** Introduces a card or a section of a page. */
export function SectionLabel({ style, children }: SectionLabelProps) {
  return (
    <h2 className={SECTION_LABEL_TYPE} style={style}>
      {children}
    </h2>
  )
}
