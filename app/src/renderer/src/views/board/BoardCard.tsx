/*
 * Draws one conversation as a card with a button that opens it, a button for its menu, a footer of
 * pills and a date, and a Close button unless it stands in the closed column. The card changes no
 * data itself: each press hands the card to a callback from the board. Its only state is whether
 * its own closing is still running, so several cards can be closing at a time.
 */
import type { MouseEvent } from 'react'
import type { BoardCardView, BoardStageView } from '#shared/views/board.ts'
import { Button } from '../../components/Button.tsx'
import { type MenuAnchor, menuable } from '../../components/context-menu/menu-anchor.ts'
import { deadlineEnd } from '../../components/deadline.ts'
import { formatWhen } from '../../components/format-when.ts'
import { Pill } from '../../components/Pill.tsx'
import { useAction } from '../../hooks/use-action.ts'
import { DueDate } from '../../rows/cells/DueDate.tsx'
import { RowActions } from '../../rows/RowActions.tsx'
import './BoardCard.css'

/** What a card asks of the screen. */
export interface CardActions {
  readonly onOpen: (card: BoardCardView) => void
  readonly onOpenMenu: (card: BoardCardView, stage: BoardStageView, at: MenuAnchor) => void
  /** Ends when the card has gone, or stays. */
  readonly onClose: (card: BoardCardView) => Promise<void>
}

export interface BoardCardProps extends CardActions {
  readonly card: BoardCardView
  readonly stage: BoardStageView
  readonly now: Date
}

export function BoardCard({ card, stage, now, onOpen, onOpenMenu, onClose }: BoardCardProps) {
  // The amount is tested against null, so 0 still shows as $0. Cents are rounded to whole dollars:
  // 12345 becomes $123.
  const { title, party, detail, safety, amountCents } = card
  const { running, run } = useAction<'close'>()
  // The running state spans the whole promise of onClose. The button stays disabled for that time
  // but can keep the focus, so a user of the keyboard does not lose the place.
  const isClosing = running !== null
  // Null and empty parts drop out before the join, so a card with only one of them shows no stray
  // dot, and one with neither shows no line.
  const line = [party, detail].filter(Boolean).join(' · ')
  // A press on the button has no useful pointer position when it comes from a key, so the menu is
  // placed at the button's lower right corner. The menu still belongs to the whole card, while the
  // focus target is the button.
  const openMenuBelow = ({ currentTarget }: MouseEvent) => {
    const { right, bottom } = currentTarget.getBoundingClientRect()
    const element = currentTarget.closest('.board-card') ?? currentTarget
    onOpenMenu(card, stage, { x: right, y: bottom, element, focusTarget: currentTarget })
  }
  return (
    <article
      className="board-card"
      data-row="1"
      data-thread-id={card.threadId}
      data-safety={safety}
      data-closing={isClosing}
      {...menuable((at) => onOpenMenu(card, stage, at))}
    >
      <button type="button" className="board-card__open" onClick={() => onOpen(card)}>
        <span className="board-card__title" dir="auto">
          {title}
        </span>
        {line && (
          <span className="board-card__line" title={line} dir="auto">
            {line}
          </span>
        )}
      </button>
      <button
        type="button"
        className="board-card__more"
        aria-label={`More actions for ${title}`}
        title="More actions"
        aria-haspopup="menu"
        onClick={openMenuBelow}
      >
        ···
      </button>
      <footer className="board-card__foot">
        {safety && <Pill tone="decision">safety</Pill>}
        {amountCents !== null && <Pill>{`$${Math.round(amountCents / 100).toLocaleString()}`}</Pill>}
        <CardDate card={card} now={now} />
      </footer>
      {stage !== 'closed' && (
        <RowActions>
          <Button disabled={isClosing} focusableWhenDisabled onClick={() => run('close', () => onClose(card))}>
            {isClosing ? 'Closing…' : 'Close'}
          </Button>
        </RowActions>
      )}
    </article>
  )
}

/**
 * A deadline is shown only if it is marked as one and deadlineEnd can make something of it.
 * Otherwise the date falls back to the last activity, and to a dash when there is none.
 */
function CardDate({ card: { at, isDeadline, lastMessageAt }, now }: Pick<BoardCardProps, 'card' | 'now'>) {
  if (isDeadline && deadlineEnd(at)) return <DueDate word="due" deadline={at} now={now} />
  if (lastMessageAt === null) return <span className="board-card__when">—</span>
  return (
    <time className="board-card__when" dateTime={lastMessageAt} title={`last activity ${lastMessageAt}`}>
      {formatWhen(lastMessageAt, now)}
    </time>
  )
}
