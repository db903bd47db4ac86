import { useEffect, useState } from 'react'
import type { MailboxQueryView } from '#shared/views/mailbox.ts'
import { usePolling } from '../../../hooks/use-polling.ts'
import { COMPLETE, type HistoryProgress, isWholeHistory, LOCAL_ONLY, NOT_BEGUN } from './history-progress.ts'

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
 * The mirror holds what was read so far. Each list brings in the next page of what the provider has for it; a search, and
 * every order but that by date, brings in all. Null while the provider can't be asked. `refresh` shows what has come.
 */
export function useProviderHistory(query: MailboxQueryView | null, refresh: () => Promise<void>): ProviderHistory {
  const [progress, setProgress] = useState(NOT_BEGUN)
  const [attempt, setAttempt] = useState(0)
  const key = JSON.stringify(query)
  usePolling(progress.isLocalOnly ? RETRY_MS : null, () => setAttempt((last) => last + 1))

  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt asks again
  useEffect(() => {
    const asked: MailboxQueryView | null = JSON.parse(key)
    if (!asked) return setProgress(NOT_BEGUN)
    const ending = new AbortController()
    const tell = (news: HistoryProgress) => ending.signal.aborted || setProgress(news)
    const walk = async () => {
      let added = 0
      for (let isMore = true; isMore && !ending.signal.aborted; ) {
        const page = await window.tolvane.hydrateMailboxPage(asked)
        added += page.added
        isMore = isWholeHistory(asked) && !page.complete && !page.localCacheOnly
        tell({ isActive: isMore, added, isComplete: page.complete, isLocalOnly: page.localCacheOnly })
        if (page.added > 0 && !ending.signal.aborted) await refresh()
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

  const count = async (asked: MailboxQueryView) => {
    setProgress({ ...NOT_BEGUN, isActive: true })
    try {
      const exact = await window.tolvane.preflightMailbox(asked)
      setProgress(COMPLETE)
      return exact
    } catch (error) {
      setProgress(LOCAL_ONLY)
      throw error
    }
  }
  return { progress, count }
}
