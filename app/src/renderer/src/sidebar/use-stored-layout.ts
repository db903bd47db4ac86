import { useEffect, useState } from 'react'
import type { SidebarMutation, SidebarSection } from '#shared/views/sidebar.ts'

export interface StoredLayout {
  /** As the store last answered, or null before it has. Nothing is shown ahead of it. */
  readonly layout: readonly SidebarSection[] | null
  /** A read or a change has failed, and no read has succeeded since. */
  readonly hasFailed: boolean
  readonly retry: () => void
  /** Resolves to whether the store has taken it. */
  readonly change: (mutation: SidebarMutation) => Promise<boolean>
  /** One change after the other, which show all at once. Rejects with the first that is refused. */
  readonly changeAll: (mutations: readonly SidebarMutation[]) => Promise<void>
}

/** The sections and rows as the user has arranged them. Another `revision` reads them again. */
export function useStoredLayout(revision: number): StoredLayout {
  const [layout, setLayout] = useState<StoredLayout['layout']>(null)
  const [hasFailed, setHasFailed] = useState(false)
  const [turn, setTurn] = useState(0)

  // biome-ignore lint/correctness/useExhaustiveDependencies: another revision or turn is what to read again for
  useEffect(() => {
    window.tolvane.sidebarLayout().then(
      (stored) => {
        setLayout(stored)
        setHasFailed(false)
      },
      () => setHasFailed(true),
    )
  }, [revision, turn])

  const changeAll = async (mutations: readonly SidebarMutation[]) => {
    let answer: StoredLayout['layout'] = null
    for (const mutation of mutations) answer = await window.tolvane.sidebarMutate(mutation)
    if (answer) setLayout(answer)
  }
  const change = async (mutation: SidebarMutation) => {
    try {
      await changeAll([mutation])
      return true
    } catch {
      setHasFailed(true)
      return false
    }
  }
  return { layout, hasFailed, retry: () => setTurn((last) => last + 1), change, changeAll }
}
