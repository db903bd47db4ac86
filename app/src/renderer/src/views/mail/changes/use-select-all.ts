import { useState } from 'react'
import type { MailboxQueryView } from '#shared/views/mailbox.ts'
import { ipcErrorMessage } from '../../../ipc-error-message.ts'
import { locationTitle } from '../rail/locations.ts'
import { allMatchingSelected, changeFailed } from '../state/change-transitions.ts'
import { type InboxState, listedSet, matchingQuery } from '../state/inbox-state.ts'
import type { Update } from '../state/list-transitions.ts'
import { useLatest } from '../state/use-latest.ts'

/** Selects all that the list finds, once the provider has counted it and the user has agreed to the number. */
export function useSelectAll(
  state: InboxState,
  update: Update,
  count: (query: MailboxQueryView) => Promise<number>,
  refresh: () => Promise<void>,
): { readonly isCounting: boolean; readonly selectAll: () => Promise<void> } {
  const [isCounting, setIsCounting] = useState(false)
  const latest = useLatest(state)
  const selectAll = async () => {
    const isWanted = () => latest.current !== null && listedSet(latest.current) === listedSet(state)
    setIsCounting(true)
    try {
      const exact = await count(matchingQuery(state))
      await refresh()
      if (isWanted() && window.confirm(selectAllQuestion(state, exact))) update(allMatchingSelected(exact))
    } catch (error) {
      if (isWanted()) update(changeFailed({ sentence: ipcErrorMessage(error) }))
    } finally {
      setIsCounting(false)
    }
  }
  return { isCounting, selectAll }
}

function selectAllQuestion(state: InboxState, count: number): string {
  const { locationId, locations, search, filters } = state
  const words = search.trim()
  const terms = words ? `query “${words}”` : 'no search query'
  const { read, attachments, tracked, route } = filters
  return (
    `Select all ${count.toLocaleString()} conversations in ${locationTitle(locationId, locations)}, ${terms}, ` +
    `with read=${read}, attachments=${attachments}, tracked=${tracked}, route=${route || 'all'}? ` +
    'The provider history is fully indexed for this preflight.'
  )
}
