import type { DraftView } from '#shared/views/drafts.ts'
import type { TriageRow } from '#shared/views/triage.ts'

// Each answer brings new records, also of what has not changed. The old ones are kept then, or every row would be drawn anew.

export function withOldRows(rows: readonly TriageRow[], last: readonly TriageRow[]): readonly TriageRow[] {
  const known = new Map(last.map((row) => [row.threadId, row]))
  return rows.map((row) => {
    const before = known.get(row.threadId)
    return before && isSame(before, row) ? before : row
  })
}

/** The live drafts by their thread: one can have a reply and a nudge. */
export function byThread(drafts: readonly DraftView[], last: DraftsByThread): DraftsByThread {
  const grouped = Map.groupBy(drafts, ({ threadId }) => threadId)
  return new Map(
    [...grouped].map(([threadId, now]) => {
      const before = last.get(threadId)
      const isKept = before?.length === now.length && before.every((draft, place) => isSame(draft, now[place]))
      return [threadId, isKept ? before : now]
    }),
  )
}

export type DraftsByThread = ReadonlyMap<string, readonly DraftView[]>

function isSame<Record extends object>(a: Record, b: Record | undefined): boolean {
  return JSON.stringify(a) === JSON.stringify(b)
}
