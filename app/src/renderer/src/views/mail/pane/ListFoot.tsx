import { type ReactNode, useEffect, useState } from 'react'
import { isWholeHistory } from '#shared/whole-history.ts'
import { historyLine } from '../history/history-progress.ts'
import type { ProviderHistory } from '../history/use-provider-history.ts'
import { listQuery } from '../state/inbox-state.ts'
import { turnedTo } from '../state/list-transitions.ts'
import type { InboxModel } from '../state/use-inbox.ts'
import { Paging } from './Paging.tsx'
import './ListFoot.css'

export interface ListFootProps {
  readonly inbox: InboxModel
  readonly history: ProviderHistory
  /** The whole history is being read, to count what matches. */
  readonly isCounting: boolean
}

/** Under the list, where its coming and going moves no row. */
export function ListFoot({ inbox, history, isCounting }: ListFootProps) {
  const { state, update } = inbox
  const { capabilities, page } = state
  const total = state.total ?? 0
  const remaining = capabilities?.writePreparation?.remainingConversations
  const progress = historyLine(history.progress, isCounting || isWholeHistory(listQuery(state)))
  return (
    <footer className="list-foot">
      {remaining !== undefined && (
        <Line>
          Preparing provider identities and complete label membership… {remaining.toLocaleString()} conversations
          remain. Reading stays available; mailbox writes and Send stay disabled.
        </Line>
      )}
      {progress && <Line>{progress}</Line>}
      <Paging page={page} total={total} hasMore={history.progress.hasMore} onTurn={(next) => update(turnedTo(next))} />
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
