import type { BriefCard } from '#shared/views/brief.ts'
import { composeKeyHandlers } from '../../components/compose-key-handlers.ts'
import { type MenuAnchor, menuable } from '../../components/context-menu/menu-anchor.ts'
import { DueDate } from '../../rows/cells/DueDate.tsx'
import { openable } from '../../thread-window/openable.ts'
import './DecideFirstCard.css'

export interface CardActions {
  readonly onOpen: (card: BriefCard) => void
  readonly onOpenMenu: (card: BriefCard, at: MenuAnchor) => void
}

export interface DecideFirstCardProps extends CardActions {
  readonly card: BriefCard
}

const URGENT_SCORE = 90

export function DecideFirstCard({ card, onOpen, onOpenMenu }: DecideFirstCardProps) {
  const { subject, from, urgencyScore, reasoning, deadlineAt } = card
  const menu = menuable((at) => onOpenMenu(card, at))
  const press = openable(() => onOpen(card))
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its role is among what `openable` gives
    <div
      className="brief-card"
      data-thread-id={card.threadId}
      title="Read this thread — right-click for more"
      {...menu}
      {...press}
      onKeyDown={composeKeyHandlers(menu.onKeyDown, press.onKeyDown)}
    >
      <div className="brief-card__head">
        <span className="brief-card__urgency" data-urgent={urgencyScore >= URGENT_SCORE}>
          {urgencyScore}
        </span>
        <div className="brief-card__about">
          <p className="brief-card__subject" dir="auto">
            {subject}
          </p>
          <p className="brief-card__from" dir="auto">
            {from}
          </p>
        </div>
        <DueDate word="by" deadline={deadlineAt} now={new Date()} />
      </div>
      {reasoning && (
        <p className="brief-card__reasoning selectable" dir="auto">
          {reasoning}
        </p>
      )}
    </div>
  )
}
