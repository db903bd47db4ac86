/*
 * Draws the notes about mailbox changes from the inbox state and sends the user's answers back.
 * Dismissing and running out of time go through `update`, undoing goes through `changes`, and
 * cancelling goes straight to `window.tolvane`. A notice takes the form of an undo bar only if it
 * carries operations; a report is plain text in either case. Both share one timer hook, which
 * removes them at their own end time.
 */
import { useEffect, useEffectEvent } from 'react'
import { Button } from '../../../components/Button.tsx'
import { Late } from '../../../components/Late.tsx'
import { ErrorNote } from '../../../components/notes/ErrorNote.tsx'
import { Notice } from '../../../components/notes/Notice.tsx'
import { UndoBar } from '../../../components/notes/UndoBar.tsx'
import { changeFailed, noticeEnded } from '../state/change-transitions.ts'
import type { InboxNotice } from '../state/inbox-state.ts'
import type { InboxModel } from '../state/use-inbox.ts'
import { useFocusHome } from './use-focus-home.ts'
import './ChangeNotes.css'

export interface ChangeNotesProps {
  readonly inbox: InboxModel
  /** Where the focus goes when a button that has it goes with its note. */
  readonly home: () => HTMLElement | null
}

/** What becomes of the user's changes. It floats over the end of the list or the mail, so that nothing there moves. */
export function ChangeNotes({ inbox: { state, update, changes }, home }: ChangeNotesProps) {
  const { runs, changing, notice, report, changeFailure, pane } = state
  useNoticeEnd(notice, (ended) => update(noticeEnded(ended)))
  useNoticeEnd(report, (ended) => update(noticeEnded(ended)))
  // Reduced to true or false, so the joined text, such as "false,true,false", changes when a note
  // with a button comes or goes but not when its wording does. Each change of the text makes
  // `useFocusHome` look after the focus.
  const buttons = [changeFailure, runs[0], notice?.operationIds[0]].map(Boolean)
  useFocusHome(home, buttons.join())
  const cancel = () => {
    // Asks for every group in the state to be cancelled and leaves the state alone: the note stays
    // until `runs` is empty.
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
        <Late>
          <Notice action={<Button onClick={cancel}>Cancel unstarted</Button>}>
            Applying provider changes with four-conversation concurrency…
          </Notice>
        </Late>
      )}
      {changing.length > 0 && (
        <Late>
          <Notice>Applying provider changes…</Notice>
        </Late>
      )}
      {report && <Notice>{report.text}</Notice>}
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
  // Without operations there is nothing to undo, so no button is offered.
  if (operationIds.length === 0) return <Notice>{text}</Notice>
  // A null `endsAt` means busy here and no timer in `useNoticeEnd`, so such a bar stays until the
  // state replaces it.
  return <UndoBar what={text} busy={endsAt === null} onUndo={() => onUndo(notice)} />
}

function useNoticeEnd(notice: InboxNotice | undefined, onEnd: (notice: InboxNotice) => void): void {
  // The callers pass a new function on each render. As an effect event it stays out of the
  // dependencies, so a render doesn't start the timer anew.
  const end = useEffectEvent(onEnd)
  useEffect(() => {
    if (!notice || notice.endsAt === null) return
    // A notice that ends 5000 ms from now waits 5000; one whose end has passed gets 0 instead of a
    // negative delay. The cleanup stops the timer of a notice that has been replaced.
    const timer = setTimeout(() => end(notice), Math.max(0, notice.endsAt - Date.now()))
    return () => clearTimeout(timer)
  }, [notice])
}
