import { useState } from 'react'
import type { MemoryCounts, MemoryItem } from '#shared/views/memory.ts'
import { useReading } from '../../hooks/use-reading.ts'
import { useChangesElsewhere } from '../../window/changes-elsewhere.ts'
import {
  MAX_MEMORY_LIMIT,
  MEMORY_PAGE,
  type MemoryPage,
  readMemory,
  withConfirmed,
  withoutDropped,
} from './memory-page.ts'
import type { MemoryTab } from './memory-tabs.ts'

export interface MemoryAccess {
  readonly tab: MemoryTab
  /** Also the one that is shown: it begins anew then. */
  readonly choose: (tab: MemoryTab) => void
  /** Undefined until the tab has been read. */
  readonly items: readonly MemoryItem[] | undefined
  readonly counts: MemoryCounts | undefined
  /** Null where the list can't be any longer. */
  readonly loadMore: (() => void) | null
  /** Why the last read failed, or ''. */
  readonly failure: string
  readonly requestMemoryReload: () => void
  /** These show at once what comes of them. They reject with the refusal, and the list is as before. */
  readonly confirm: (item: MemoryItem) => Promise<void>
  readonly drop: (item: MemoryItem) => Promise<void>
  /** Shown once it is stored. */
  readonly edit: (item: MemoryItem, statement: string) => Promise<void>
}

/** What the agents have learned, by category. Another `again` reads it once more. */
export function useMemory(again: number | undefined): MemoryAccess {
  const [shown, setShown] = useState({ tab: 'all' as MemoryTab, opening: 0, limit: MEMORY_PAGE })
  const [last, setLast] = useState<(MemoryPage & { readonly subject: string }) | null>(null)
  const [failure, setFailure] = useState('')
  const { tab, opening, limit } = shown
  const subject = `${tab} ${opening}`
  const elsewhere = useChangesElsewhere()
  const page = last?.subject === subject ? last : undefined
  const { refresh, forget } = useReading({
    subject,
    again: `${limit} ${again} ${elsewhere.count}`,
    read() {
      setFailure('')
      return readMemory(tab, limit, page)
    },
    onRead: (read) => setLast({ ...read, subject }),
    onFailure: setFailure,
  })
  const show = (change: (page: MemoryPage) => MemoryPage) => {
    forget() // it tells of what was before
    setLast((before) => before && { ...before, ...change(before) })
  }
  const changeAtOnce = async (change: (page: MemoryPage) => MemoryPage, write: () => Promise<void>) => {
    show(change)
    try {
      await write()
    } finally {
      refresh()
    }
  }
  return {
    tab,
    choose: (chosen) => setShown({ tab: chosen, opening: opening + 1, limit: MEMORY_PAGE }),
    items: page?.items,
    counts: last?.counts,
    loadMore:
      limit < MAX_MEMORY_LIMIT
        ? () => setShown({ ...shown, limit: Math.min(2 * Math.max(limit, page?.items.length ?? 0), MAX_MEMORY_LIMIT) })
        : null,
    failure,
    requestMemoryReload: refresh,
    confirm: (item) =>
      changeAtOnce(
        (page) => withConfirmed(page, item),
        () => window.tolvane.memoryConfirm(item.id),
      ),
    drop: (item) =>
      changeAtOnce(
        (page) => withoutDropped(page, item),
        () => window.tolvane.memoryDrop(item.id),
      ),
    async edit(item, statement) {
      await window.tolvane.memoryEdit(item.id, statement)
      show((page) => withConfirmed(page, item, statement))
      refresh()
    },
  }
}
