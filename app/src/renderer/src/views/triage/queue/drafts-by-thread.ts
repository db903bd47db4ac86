import type { DraftView } from '#shared/views/drafts.ts'

/** The live drafts by their thread: one can have a reply and a nudge. Threads whose drafts are the same keep their old list. */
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
