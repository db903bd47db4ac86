import type { TriageRow } from '#shared/views/triage.ts'
import type { MenuAnchor } from '../../../components/context-menu/menu-anchor.ts'
import type { RowFocus } from '../../../rows/use-row-focus.ts'
import type { Bulk } from '../use-bulk.ts'

/** What a row asks of the queue around it. Always the same functions, or every row would be drawn with each of them. */
export interface QueueOfRow extends RowFocus {
  readonly toggleSelected: (threadId: string) => void
  /** With one of its drafts open, if the user asked for that. */
  readonly openReader: (item: TriageRow, draftId?: string) => void
  readonly openMenu: (item: TriageRow, at: MenuAnchor) => void
  readonly openChat: (item: TriageRow, at: MenuAnchor) => void
  /** Offers to take the change back. */
  readonly reversible: Bulk['runOne']
  readonly undoLast: Bulk['undoLast']
  /** Reads the queue again, and ends when it is on screen. */
  readonly changed: () => Promise<void>
  /** The row stays, whatever the queue says, until the returned function is called: something is being written in it. */
  readonly keep: (item: TriageRow) => () => void
}
