import { useState } from 'react'
import { useLatest } from '../../../hooks/use-latest.ts'
import { ipcErrorMessage } from '../../../ipc-error-message.ts'
import type { ProviderHistory } from '../history/use-provider-history.ts'
import { locationTitle } from '../rail/locations.ts'
import { allMatchingSelected, changeFailed } from '../state/change-transitions.ts'
import { type InboxState, listedSet, matchingQuery } from '../state/inbox-state.ts'
import type { InboxModel } from '../state/use-inbox.ts'

export interface SelectAll {
  readonly isCounting: boolean
  /** Undefined when all that the provider has for the list is on this page. */
  readonly selectAll: (() => Promise<void>) | undefined
}

/** Selects all that the list finds, once the provider has counted it and the user has agreed to the number. */
export function useSelectAll({ state, update, reads }: InboxModel, { count, progress }: ProviderHistory): SelectAll {
  const [isCounting, setIsCounting] = useState(false)
  const latest = useLatest(state)
  const selectAll = async () => {
    const isWanted = () => latest.current !== null && listedSet(latest.current) === listedSet(state)
    setIsCounting(true)
    try {
      const exact = await count(matchingQuery(state))
      await reads.refreshList()
      if (isWanted() && window.confirm(selectAllQuestion(state, exact))) update(allMatchingSelected(exact))
    } catch (error) {
      if (isWanted()) update(changeFailed({ sentence: ipcErrorMessage(error) }))
    } finally {
      setIsCounting(false)
    }
  }
  const { list, total } = state
  const isAllHere = list !== undefined && list.rows.length >= (total ?? 0) && progress.isComplete
  return { isCounting, selectAll: isAllHere ? undefined : selectAll }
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
