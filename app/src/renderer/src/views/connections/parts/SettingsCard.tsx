import type { ReactNode } from 'react'
import { Card } from '../../../components/Card.tsx'
import { SectionLabel } from '../../../components/SectionLabel.tsx'
import { useListedCard } from './CardIndex.tsx'
import './SettingsCard.css'

export interface CardPartProps {
  readonly title: string
  /** What the user should know before they change something. */
  readonly about?: string
  readonly children?: ReactNode
}

export interface SettingsCardProps extends CardPartProps {
  /** The colour that says whether what it is about is well, where something can be amiss. */
  readonly standing?: string
}

/** Everything about one subject. */
export function SettingsCard({ standing, ...content }: SettingsCardProps) {
  const place = useListedCard(content.title, standing)
  return (
    <div ref={place} className="settings-card-place" tabIndex={-1}>
      <Card className="settings-card">
        <CardPart {...content} />
      </Card>
    </div>
  )
}

/** One of several subjects of a card. */
export function CardPart({ title, about, children }: CardPartProps) {
  return (
    <>
      <SectionLabel>{title}</SectionLabel>
      {about && <p className="settings-card__about">{about}</p>}
      {children}
    </>
  )
}
