import type { Undoable } from '#shared/bridge.ts'
import type { TriageRow } from '#shared/views/triage.ts'
import type { MenuAnchor } from '../../../components/context-menu/menu-anchor.ts'
import type { RowFocus } from '../../../rows/use-row-focus.ts'

/** What a row asks of the queue around it. Always the same functions, or every row would be drawn with each of them. */
export interface QueueOfRow extends RowFocus {
  readonly toggleSelected: (threadId: string) => void
  readonly openReader: (item: TriageRow) => void
  readonly openMenu: (item: TriageRow, at: MenuAnchor) => void
  readonly openChat: (item: TriageRow, at: MenuAnchor) => void
  /** Offers to take the change back. */
  readonly reversible: (what: 'done' | 'snoozed', change: () => Promise<Undoable>) => Promise<void>
  /** Reads the queue again, and ends when it is on screen. */
  readonly changed: () => Promise<void>
  /** The row stays, whatever the queue says, until the returned function is called: something is being written in it. */
  readonly keep: (item: TriageRow) => () => void
}
