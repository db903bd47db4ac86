import type { ReactNode } from 'react'
import { Card } from '../../../components/Card.tsx'
import { SECTION_LABEL_TYPE } from '../../../components/SectionLabel.tsx'
import './PanelCard.css'

export interface PanelCardProps {
  readonly title: string
  /** Beside the title. */
  readonly aside?: ReactNode
  /** As wide as both columns. */
  readonly wide?: boolean
  readonly children: ReactNode
}

/** A card within the agent's own, one step lighter. */
export function PanelCard({ title, aside, wide = false, children }: PanelCardProps) {
  return (
    <Card
      className={wide ? 'panel-card panel-card--wide' : 'panel-card'}
      style={{ background: 'var(--surface-raised)' }}
    >
      <header className="panel-card__head">
        <h3 className={SECTION_LABEL_TYPE}>{title}</h3>
        {aside}
      </header>
      {children}
    </Card>
  )
}
