/*
 * Puts the board on screen: a header, a bar with the label filter and the undo offer, and the
 * columns of one read. The chosen label lives in the view preferences, not in this component: the
 * filter writes it there, and it comes back as the route that useBoard reads for. Closing a card,
 * the reader and the card menu share one callback that reads the board again. Failures of reading
 * and of closing go into the same sentence, so one error note with one retry button serves both.
 */
import { type FocusEvent, useRef } from 'react'
import type { AgentConfig } from '#shared/views/agents.ts'
import type { BoardCardView, BoardColumnView } from '#shared/views/board.ts'
import { Button } from '../../components/Button.tsx'
import { ErrorNote } from '../../components/notes/ErrorNote.tsx'
import { Notice } from '../../components/notes/Notice.tsx'
import { ViewHeader } from '../../components/ViewHeader.tsx'
import { useDoubleClicks } from '../../hooks/use-double-clicks.ts'
import { useKeptFocus } from '../../hooks/use-kept-focus.ts'
import { useMailRowMenu } from '../../mail-row/use-mail-row-menu.tsx'
import { RouteFilter } from '../../rows/route-filter/RouteFilter.tsx'
import { TaskUndoBar } from '../../tasks/TaskUndoBar.tsx'
import { useThreadModal } from '../../thread-window/use-thread-modal.tsx'
import { useTicker } from '../../window/agent-runs/use-ticker.ts'
import { useViewPrefs } from '../../window/use-view-prefs.ts'
import type { CardActions } from './BoardCard.tsx'
import { BoardColumn } from './BoardColumn.tsx'
import { type ReadBoard, useBoard } from './use-board.ts'
import { useClosing } from './use-closing.ts'
import './Board.css'

export interface BoardProps {
  readonly agents: readonly AgentConfig[] | undefined
  readonly onRefresh: () => void
}

/** The conversations that the agents have read, by what they wait for. */
export function Board({ agents, onRefresh }: BoardProps) {
  // Until the preferences are there the route is undefined, and useBoard reads nothing. That
  // differs from '', which stands for all mail.
  const { prefs, update } = useViewPrefs()
  const route = prefs?.boardRoute
  const { board, failure, setFailure, refresh, turnPage } = useBoard(route)
  // onRefresh is started without waiting for it, but the board's own read is awaited. Whoever
  // awaits this, such as close in useClosing, goes on only after that read has ended.
  const changed = async () => {
    onRefresh()
    await refresh()
  }
  const { close, undoBar, refused } = useClosing(changed, setFailure)
  // Each tick renders the board again with a new time, which goes down to the cards so that their
  // dates do not go stale in a window left open.
  const now = new Date(useTicker(true, 60_000))
  // It spans the header, the bar and the columns. The reader and the menu are rendered beside it,
  // not within.
  const screen = useRef<HTMLDivElement>(null)
  useKeptFocus(screen, { lists: '.board-column__cards' })

  const reader = useThreadModal(changed)
  const menu = useMailRowMenu({
    agents,
    onChanged: changed,
    // Looks in the board as it was read last. It gives undefined before the first read, for a
    // thread on a page that is not loaded, and for a card without a last message.
    newestShown: (threadId) => cardOf(threadId, board?.columns)?.lastMessageAt ?? undefined,
  })
  const open = ({ threadId, title, party }: BoardCardView) =>
    reader.open({ threadId, subject: title, meta: party ?? undefined })
  const openMenu: CardActions['onOpenMenu'] = (card, stage, at) => {
    const { threadId, title, actionId } = card
    // What agents did to a closed thread is not what the user would expect to undo there.
    const undoableActionId = stage === 'closed' ? undefined : (actionId ?? undefined)
    // The last argument lets the menu open the conversation in the same way as a press on the card
    // does.
    menu.openFor({ threadId, subject: title, markedUnread: false, hidden: false, undoableActionId }, at, () =>
      open(card),
    )
  }

  // Finds the refused card in the newest read, leaving out the closed column. The notice then
  // needs a changed lastMessageAt: a card refused at 09:00 that now shows 09:05 has new mail,
  // while one that had been closed already is not found here and gets no notice.
  const stillOpen =
    refused &&
    cardOf(
      refused.threadId,
      board?.columns.filter(({ stage }) => stage !== 'closed'),
    )
  return (
    <>
      <div ref={screen} {...useDoubleClicks()}>
        <ViewHeader title="Board" meta={metaOf(board, failure)} />
        {failure && (
          <ErrorNote>
            {failure}
            <Button onClick={refresh}>Retry loading Board</Button>
          </ErrorNote>
        )}
        <div className="board__bar">
          <RouteFilter
            label="Filter by label"
            routes={board?.routes}
            active={route ?? ''}
            onSelect={(boardRoute) => update({ boardRoute })}
            collapsible
          />
          {stillOpen && stillOpen.lastMessageAt !== refused.lastMessageAt && (
            <Notice>
              <span className="note__line">Not closed: new mail has come in on “{refused.title}”.</span>
            </Notice>
          )}
          <TaskUndoBar {...undoBar} />
        </div>
        {board && (
          // biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields
          <div className="board__columns" role="group" aria-label="Board columns" onFocus={bringIntoView}>
            {board.columns.map((column) => (
              <BoardColumn
                key={column.stage}
                column={column}
                offset={board.offsets[column.stage] ?? 0}
                now={now}
                onTurn={(direction) => turnPage(column, direction)}
                onOpen={open}
                onOpenMenu={openMenu}
                onClose={close}
              />
            ))}
          </div>
        )}
      </div>
      {reader.modal}
      {menu.overlays}
    </>
  )
}

/** The browser leaves half of it out of sight. A press of the mouse must not move what is under it. */
function bringIntoView({ target }: FocusEvent): void {
  // React's focus event bubbles, so the one handler on the columns hears of each button inside
  // them. With 'nearest' in both directions, an element that is already wholly in view does not
  // scroll.
  if (target.matches(':focus-visible')) target.scrollIntoView({ block: 'nearest', inline: 'nearest' })
}

/**
 * Searches only the cards of the loaded pages, so undefined does not mean that the thread has left
 * the board. The empty default serves the time before the first read.
 */
function cardOf(threadId: string, columns: readonly BoardColumnView[] = []): BoardCardView | undefined {
  return columns.flatMap(({ cards }) => cards).find((card) => card.threadId === threadId)
}

/**
 * The failure changes this text only while there is no board; later the error note alone tells of
 * it. The total adds up the columns' counts, the visible number the cards loaded: counts of 14, 3,
 * 0 and 0 with pages of ten give “17 cards · 13 visible”.
 */
function metaOf(board: ReadBoard | undefined, failure: string): string {
  if (!board) return failure ? 'could not read the store' : 'reading the store…'
  const sum = (counts: readonly number[]) => counts.reduce((total, count) => total + count, 0)
  const total = sum(board.columns.map(({ count }) => count))
  if (total === 0) return 'nothing on the board yet'
  const visible = sum(board.columns.map(({ cards }) => cards.length)).toLocaleString()
  const cards = `${total.toLocaleString()} card${total === 1 ? '' : 's'}`
  return `${cards} · ${visible} visible · from what the agents read in your mail`
}
