import { useState } from 'react'

/** Threads, in the order in which they were ticked. */
export interface Selection {
  readonly ids: ReadonlySet<string>
  readonly toggle: (threadId: string) => void
  readonly drop: (threadIds: readonly string[]) => void
  /** Makes it exactly these. */
  readonly replace: (threadIds?: readonly string[]) => void
}

/** Another `opening` begins with none: nothing may be done to threads that the user no longer sees. */
export function useSelection(opening: number): Selection {
  const [ids, setIds] = useState<ReadonlySet<string>>(new Set<string>())
  const [last, setLast] = useState(opening)
  if (last !== opening) {
    setLast(opening)
    setIds(new Set())
  }
  return {
    ids,
    toggle: (threadId) =>
      setIds((last) => (last.has(threadId) ? without(last, [threadId]) : new Set([...last, threadId]))),
    drop: (threadIds) => setIds((last) => without(last, threadIds)),
    replace: (threadIds = []) => setIds(new Set(threadIds)),
  }
}

/** The same set when none of them is in it. */
function without(ids: ReadonlySet<string>, dropped: readonly string[]): ReadonlySet<string> {
  return dropped.some((id) => ids.has(id)) ? ids.difference(new Set(dropped)) : ids
}
