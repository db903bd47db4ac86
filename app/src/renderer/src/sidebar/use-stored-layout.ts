import { useState } from 'react'
import type { SidebarMutation, SidebarSection } from '#shared/views/sidebar.ts'
import { useLoaded } from '../hooks/use-loaded.ts'

export interface StoredLayout {
  /** As the store last answered, or null before it has. Nothing is shown ahead of it. */
  readonly layout: readonly SidebarSection[] | null
  /** A read or a change has failed, and none has succeeded since. */
  readonly hasFailed: boolean
  readonly retry: () => void
  /** Resolves to whether the store has taken it. */
  readonly change: (mutation: SidebarMutation) => Promise<boolean>
  /** One change after the other, which show all at once. Rejects with the first that is refused. */
  readonly changeAll: (mutations: readonly SidebarMutation[]) => Promise<void>
}

/** The sections and rows as the user has arranged them. Another `revision` reads them again. */
export function useStoredLayout(revision: number): StoredLayout {
  const stored = useLoaded('layout', () => window.tolvane.sidebarLayout(), revision)
  const [isRefused, setIsRefused] = useState(false)

  const changeAll = async (mutations: readonly SidebarMutation[]) => {
    let answer: readonly SidebarSection[] | undefined
    for (const mutation of mutations) answer = await window.tolvane.sidebarMutate(mutation)
    if (answer) stored.take(answer)
  }
  const change = async (mutation: SidebarMutation) => {
    const isTaken = await changeAll([mutation]).then(
      () => true,
      () => false,
    )
    setIsRefused(!isTaken)
    return isTaken
  }
  const retry = () => {
    setIsRefused(false)
    stored.reload()
  }
  return {
    layout: stored.value ?? null,
    hasFailed: isRefused || stored.message !== '',
    retry,
    change,
    changeAll,
  }
}
