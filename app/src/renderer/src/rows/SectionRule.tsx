import type { ReactNode } from 'react'
import { SECTION_LABEL_TYPE, SectionLabel } from '../components/SectionLabel.tsx'
import './SectionRule.css'

export interface SectionRuleProps {
  readonly label: string
  /** The colour of the label. */
  readonly tone?: string
  readonly note?: string
  readonly action?: ReactNode
}

/** Begins a group within a list. A card or a part of a page has an edge of its own and takes a `SectionLabel`. */
export function SectionRule({ label, tone, note, action }: SectionRuleProps) {
  return (
    <div className="section-rule">
      <SectionLabel style={{ color: tone }}>{label}</SectionLabel>
      {note && <span className={SECTION_LABEL_TYPE}>{note}</span>}
      <span className="section-rule__line" />
      {action}
    </div>
  )
}
