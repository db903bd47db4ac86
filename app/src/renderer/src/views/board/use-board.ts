import { useState } from 'react'
import type { BoardColumnView, BoardPageOffsetsView } from '#shared/views/board.ts'
import type { RouteCountsView } from '#shared/views/triage.ts'
import { useReading } from '../../hooks/use-reading.ts'
import { useToday } from '../../hooks/use-today.ts'
import { useChangesElsewhere } from '../../window/changes-elsewhere.ts'
import { BOARD_PAGE, clampPageOffsets, lastOffset } from './board-pages.ts'

/** What one read gave. */
export interface ReadBoard {
  readonly columns: readonly BoardColumnView[]
  readonly routes: RouteCountsView
  /** Where each column's page begins. */
  readonly offsets: BoardPageOffsetsView
}

export interface BoardAccess {
  /** Undefined until it has been read. What was read last stays until the next has been. */
  readonly board: ReadBoard | undefined
  /** Why the last thing that was asked for did not happen, or ''. */
  readonly failure: string
  /** It goes with the next read. */
  readonly setFailure: (sentence: string) => void
  /** Ends when the answer is on screen. */
  readonly refresh: () => Promise<void>
  readonly turnPage: (column: BoardColumnView, direction: 1 | -1) => void
}

const FIRST_PAGES: BoardPageOffsetsView = {}

/** The columns of one route, or of all mail when it is ''. Nothing is read before it is known. */
export function useBoard(route: string | undefined): BoardAccess {
  const today = useToday() // what was closed this week depends on it
  const [board, setBoard] = useState<ReadBoard>()
  const [failure, setFailure] = useState('')
  const [turned, setTurned] = useState({ route, offsets: FIRST_PAGES })
  const offsets = turned.route === route ? turned.offsets : FIRST_PAGES // another route begins on its first pages

  const elsewhere = useChangesElsewhere()
  const { refresh } = useReading({
    subject: route === undefined ? null : 'board',
    again: JSON.stringify([today, route, offsets, elsewhere.count]),
    read() {
      setFailure('')
      return Promise.all([window.tolvane.board(BOARD_PAGE, route || undefined, offsets), window.tolvane.routeCounts()])
    },
    onRead([columns, routes]) {
      const there = clampPageOffsets(offsets, columns)
      if (there === offsets) setBoard({ columns, routes, offsets })
      else setTurned({ route, offsets: there }) // and read those, rather than show a page without cards
    },
    onFailure: setFailure,
  })

  /** From where the last press led, not from what is on screen: it may still be on its way. */
  const turnPage: BoardAccess['turnPage'] = ({ stage, count }, direction) => {
    const offset = Math.max(0, (offsets[stage] ?? 0) + direction * BOARD_PAGE)
    setTurned({ route, offsets: { ...offsets, [stage]: Math.min(offset, lastOffset(count)) } })
  }
  return { board, failure, setFailure, refresh, turnPage }
}
