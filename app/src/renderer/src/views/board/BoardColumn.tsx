/*
 * Draws one stage of the board: a heading with the full count, the cards of the current page, and
 * a pager once the count exceeds one page. The column keeps no page of its own. It gets the offset
 * from above and reports a turn as a direction, and new cards arrive with the next read.
 */
import { type ReactNode, useRef } from 'react'
import type { BoardColumnView, BoardStageView } from '#shared/views/board.ts'
import { Button } from '../../components/Button.tsx'
import { SectionRule } from '../../rows/SectionRule.tsx'
import { useSteadyRow } from '../../rows/use-steady-row.ts'
import { BoardCard, type CardActions } from './BoardCard.tsx'
import { BOARD_PAGE } from './board-pages.ts'
import './BoardColumn.css'

export interface BoardColumnProps extends CardActions {
  readonly column: BoardColumnView
  /** Where the page begins that the column shows. */
  readonly offset: number
  readonly now: Date
  readonly onTurn: (direction: 1 | -1) => void
}

/**
 * The Record type asks for a tone for each stage, so a stage added to the view type fails type
 * checking until it has one here.
 */
const TONE: Readonly<Record<BoardStageView, string>> = {
  needs_decision: 'var(--decision)',
  drafted: 'var(--draft)',
  waiting: 'var(--waiting)',
  closed: 'var(--text-faint)', // finished work asks nothing of the user
}

/**
 * What is left after the named props are the card actions, which go on to each card unchanged.
 */
export function BoardColumn({ column, offset, now, onTurn, ...actions }: BoardColumnProps) {
  // The count covers the whole column, cards only the page. Where a column has no cards, the
  // unavailable text, if there is one, takes the place of “Nothing here.”
  const { stage, title, count, cards, unavailable } = column
  return (
    <section className="board-column" data-stage={stage} aria-label={title}>
      <SectionRule label={title} tone={TONE[stage]} note={String(count)} />
      {cards.length === 0 ? (
        <p className="board-column__nothing">{unavailable ?? 'Nothing here.'}</p>
      ) : (
        // Another page begins at its top.
        <Cards key={offset}>
          {cards.map((card) => (
            <li key={card.threadId}>
              <BoardCard {...{ card, stage, now }} {...actions} />
            </li>
          ))}
        </Cards>
      )}
      {count > BOARD_PAGE && <Pager {...{ column, offset, onTurn }} />}
    </section>
  )
}

/** Each change reads in new cards, too: the next press must not close another card than it was aimed at. */
function Cards({ children }: { readonly children: ReactNode }) {
  // The ref sits on the list itself. As the list is keyed by the offset, turning a page mounts a
  // new one, and nothing kept for the old page carries over.
  const list = useRef<HTMLUListElement>(null)
  useSteadyRow(list, '.board-card', { isColumn: true })
  return (
    <div className="board-column__pane">
      <ul ref={list} className="board-column__cards">
        {children}
      </ul>
    </div>
  )
}

function Pager({ column: { title, count, cards }, offset, onTurn }: Omit<BoardColumnProps, keyof CardActions | 'now'>) {
  // An offset of 10 with 4 cards and a count of 14 ends at 14, so the range reads “11–14” and Next
  // is disabled. The offset counts from 0, the places shown from 1.
  const end = Math.min(offset + cards.length, count)
  const range = [offset + 1, end].map((place) => place.toLocaleString()).join('–')
  return (
    <nav className="board-pager" aria-label={`${title} pages`}>
      <Button disabled={offset === 0} focusableWhenDisabled onClick={() => onTurn(-1)}>
        Previous
      </Button>
      <span aria-live="polite">
        {range} of {count.toLocaleString()}
      </span>
      <Button disabled={end >= count} focusableWhenDisabled onClick={() => onTurn(1)}>
        Next
      </Button>
    </nav>
  )
}
