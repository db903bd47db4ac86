import { type ReactNode, type RefObject, useEffect, useState } from 'react'
import { useSelectAll } from '../changes/use-select-all.ts'
import { historyLine, isWholeHistory } from '../history/history-progress.ts'
import type { ProviderHistory } from '../history/use-provider-history.ts'
import { listQuery, selectedCount } from '../state/inbox-state.ts'
import { turnedTo } from '../state/list-transitions.ts'
import type { InboxModel } from '../state/use-inbox.ts'
import { Paging } from './Paging.tsx'
import { SelectionBar } from './SelectionBar.tsx'
import './ListFoot.css'

export interface ListFootProps {
  readonly inbox: InboxModel
  readonly history: ProviderHistory
  readonly listRef: RefObject<HTMLElement | null>
}

/** Under the list, where its coming and going moves no row. */
export function ListFoot({ inbox, history, listRef }: ListFootProps) {
  const { state, update, reads, changes } = inbox
  const { list, capabilities, selection, page } = state
  const total = state.total ?? 0
  const { isCounting, selectAll } = useSelectAll(state, update, history.count, reads.refreshList)
  const remaining = capabilities?.writePreparation?.remainingConversations
  const progress = historyLine(history.progress, isCounting || isWholeHistory(listQuery(state)))
  const isAllHere = list !== undefined && list.rows.length >= total && history.progress.isComplete
  return (
    <footer className="list-foot">
      {remaining !== undefined && (
        <Line>
          Preparing provider identities and complete label membership… {remaining.toLocaleString()} conversations
          remain. Reading stays available; mailbox writes and Send stay disabled.
        </Line>
      )}
      {progress && <Line>{progress}</Line>}
      {selectedCount(selection) > 0 && (
        <SelectionBar
          state={state}
          onChange={(action) => changes.changeSelection(selection, action)}
          onSelectAll={isAllHere ? undefined : selectAll}
          isCounting={isCounting}
          home={() => listRef.current}
        />
      )}
      <Paging page={page} total={total} onTurn={(next) => update(turnedTo(next))} />
    </footer>
  )
}

/**
 * Shows after a while: most lines are over by then, and would only flicker. Not by an animation, which would begin anew with
 * each return from the reader.
 */
function Line({ children }: { readonly children: ReactNode }) {
  const [isShown, setIsShown] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setIsShown(true), 400)
    return () => clearTimeout(timer)
  }, [])
  return (
    <p className="list-foot__line" role="status" hidden={!isShown}>
      {children}
    </p>
  )
}
