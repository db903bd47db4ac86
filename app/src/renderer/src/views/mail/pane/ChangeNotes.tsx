import { useEffect, useEffectEvent } from 'react'
import { Button } from '../../../components/Button.tsx'
import { ErrorNote } from '../../../components/notes/ErrorNote.tsx'
import { Notice } from '../../../components/notes/Notice.tsx'
import { UndoBar } from '../../../components/notes/UndoBar.tsx'
import { changeFailed, noticeEnded } from '../state/change-transitions.ts'
import type { InboxNotice } from '../state/inbox-state.ts'
import type { InboxModel } from '../state/use-inbox.ts'
import './ChangeNotes.css'

/** What becomes of the user's changes. It floats over the end of the list or the mail, so that nothing there moves. */
export function ChangeNotes({ inbox: { state, update, changes } }: { readonly inbox: InboxModel }) {
  const { runs, notice, changeFailure, pane } = state
  useNoticeEnd(notice, (ended) => update(noticeEnded(ended)))
  const cancel = () => {
    for (const { groupId } of runs) window.tolvane.cancelMailboxMutation(groupId)
  }
  return (
    <div className="change-notes">
      {changeFailure && !(changeFailure.isQuiet && pane === 'reader') && (
        <ErrorNote>
          {changeFailure.sentence} <Button onClick={() => update(changeFailed(undefined))}>Dismiss</Button>
        </ErrorNote>
      )}
      {runs.length > 0 && (
        <Notice action={<Button onClick={cancel}>Cancel unstarted</Button>}>
          Applying provider changes with four-conversation concurrency…
        </Notice>
      )}
      {notice && <NoticeLine notice={notice} onUndo={changes.undo} />}
    </div>
  )
}

function NoticeLine({
  notice,
  onUndo,
}: {
  readonly notice: InboxNotice
  readonly onUndo: (notice: InboxNotice) => void
}) {
  const { text, operationIds, endsAt } = notice
  if (operationIds.length === 0) return <Notice>{text}</Notice>
  return <UndoBar what={text} busy={endsAt === null} onUndo={() => onUndo(notice)} />
}

function useNoticeEnd(notice: InboxNotice | undefined, onEnd: (notice: InboxNotice) => void): void {
  const end = useEffectEvent(onEnd)
  useEffect(() => {
    if (!notice || notice.endsAt === null) return
    const timer = setTimeout(() => end(notice), Math.max(0, notice.endsAt - Date.now()))
    return () => clearTimeout(timer)
  }, [notice])
}
