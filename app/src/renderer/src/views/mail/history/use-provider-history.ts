import { useEffect, useRef, useState } from 'react'
import type { MailboxQueryView } from '#shared/views/mailbox.ts'
import { isWholeHistory } from '#shared/whole-history.ts'
import { useLatest } from '../../../hooks/use-latest.ts'
import { usePolling } from '../../../hooks/use-polling.ts'
import { COMPLETE, type HistoryProgress, LOCAL_ONLY, NOT_BEGUN, progressAfter } from './history-progress.ts'

/** The provider is slower than typing. */
const TYPING_PAUSE_MS = 300
/** Until a provider that gave no answer is asked again. */
const RETRY_MS = 30_000

export interface ProviderHistory {
  readonly progress: HistoryProgress
  /** Brings in all that the provider has for the query, and gives the exact count. */
  readonly count: (query: MailboxQueryView) => Promise<number>
}

/**
 * The mirror holds what was read so far. Each visit of a list begins with the provider's newest mail, and goes on until
 * the page that shows is whole; a search, and every order but that by date, brings in all. Null while the provider can't
 * be asked. `refresh` shows what has come.
 */
export function useProviderHistory(query: MailboxQueryView | null, refresh: () => Promise<void>): ProviderHistory {
  const [progress, setProgress] = useState(NOT_BEGUN)
  const [attempt, setAttempt] = useState(0)
  /** The list that the provider has begun to tell of. Another page or filter of it goes on from there. */
  const visited = useRef('')
  const key = JSON.stringify(query)
  usePolling(progress.isLocalOnly ? RETRY_MS : null, () => setAttempt((last) => last + 1))

  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt asks again
  useEffect(() => {
    const asked: MailboxQueryView | null = JSON.parse(key)
    if (!asked) return setProgress(NOT_BEGUN)
    const ending = new AbortController()
    const tell = (news: HistoryProgress) => ending.signal.aborted || setProgress(news)
    const list = JSON.stringify([asked.locationId, asked.search])
    const walk = async () => {
      let added = 0
      for (let isMore = true; isMore && !ending.signal.aborted; ) {
        const page = await window.tolvane.hydrateMailboxPage(asked, visited.current !== list)
        if (!page.localCacheOnly) visited.current = list
        added += page.added
        isMore = !page.localCacheOnly && (page.isPartial ?? (isWholeHistory(asked) && !page.complete))
        tell(progressAfter(page, added, isMore))
        if (page.added + (page.removed ?? 0) > 0 && !ending.signal.aborted) await refresh()
      }
    }
    // A provider that can't be asked stays so until it answers.
    setProgress(({ isLocalOnly }) => ({ ...NOT_BEGUN, isActive: true, isLocalOnly }))
    const begin = setTimeout(() => walk().catch(() => tell(LOCAL_ONLY)), asked.search ? TYPING_PAUSE_MS : 0)
    return () => {
      clearTimeout(begin)
      ending.abort()
    }
  }, [key, refresh, attempt])

  const latest = useLatest(key)
  const count = async (asked: MailboxQueryView) => {
    const tell = (news: HistoryProgress) => latest.current === key && setProgress(news) // else it is about another list
    tell({ ...NOT_BEGUN, isActive: true })
    try {
      const exact = await window.tolvane.preflightMailbox(asked)
      tell(COMPLETE)
      return exact
    } catch (error) {
      tell(LOCAL_ONLY)
      throw error
    }
  }
  return { progress, count }
}
