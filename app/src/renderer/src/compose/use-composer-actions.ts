import { useState } from 'react'
import { flushSync } from 'react-dom'
import type { ComposeDraftView } from '#shared/views/compose.ts'
import { singleFlight } from '../hooks/single-flight.ts'
import { ipcErrorMessage } from '../ipc-error-message.ts'
import { withKeysHeld } from '../window/held-keys.ts'
import { leaveDraft } from '../window/resume.ts'
import { OPEN_SIGNATURE_EVENT, sendWindowEvent } from '../window/window-events.ts'
import type { ComposeDraft } from './draft/use-compose-draft.ts'
import type { ConfirmKind } from './foot/ConfirmRow.tsx'
import { discardNeedsConfirm, discardsOnMinimize, minimizeStep } from './rules/leaving-rules.ts'

const NOT_IN_SENT = 'No matching copy is visible in Sent yet. Nothing was retried.'

/** What the composer asks before it goes on. */
export interface Question {
  readonly kind: ConfirmKind
  /** What had the focus when it came up. */
  readonly opener: Element | null
  readonly onConfirm: () => void
}

export interface ComposerActions {
  readonly question: Question | null
  readonly dismissQuestion: () => void
  /** The draft moves into a window of its own. What was typed here now would be lost. */
  readonly isPoppingOut: boolean
  readonly send: () => void
  /** These two call `goOn` when the draft can be edited again. It may have gone already. */
  readonly undoSend: (goOn: () => void) => void
  readonly recheckSent: (goOn: () => void) => void
  readonly discard: () => void
  readonly minimize: () => void
  readonly popOut: () => void
  readonly addSignature: () => void
}

/** A look into Sent can take long, and must hold up nothing else. */
const eachOnItsOwn = () => ({
  undo: singleFlight(),
  recheck: singleFlight(),
  discard: singleFlight(),
  leave: singleFlight(),
})

/** What the composer's buttons do to the draft as a whole. `close` takes the composer away. */
export function useComposerActions(
  draft: ComposeDraftView,
  compose: ComposeDraft,
  popout: boolean,
  close: () => void,
): ComposerActions {
  const { editor, accept, setError, saveBeforeLeaving, refusedToLeave, abandonEdits } = compose
  const { id, mode, state, attachments } = draft
  const [question, setQuestion] = useState<Question | null>(null)
  const [isPoppingOut, setIsPoppingOut] = useState(false)
  const [once] = useState(eachOnItsOwn)
  const dismissQuestion = () => setQuestion(null)
  const ask = (kind: ConfirmKind, onConfirm: () => void) =>
    setQuestion({ kind, opener: document.activeElement, onConfirm })

  const isHeld = state === 'queued' || state === 'sending'
  if (question?.kind === 'discard' && isHeld) setQuestion(null) // another window has sent it: the question must not come back

  /** For what doesn't wait for the draft's writes. Gives what has become of it, or null after a failure. */
  const change = async (changing: Promise<ComposeDraftView>) => {
    try {
      const changed = await changing
      flushSync(() => accept(changed)) // whoever moves the focus next finds what is there now
      return changed
    } catch (failure) {
      setError(ipcErrorMessage(failure))
      return null
    }
  }

  const send = async (retryConfirmed = false) => {
    const result = await compose.send(retryConfirmed, dismissQuestion)
    if (result === 'confirm-retry') ask('retry', () => send(true))
  }

  const discardNow = () =>
    once.discard(async () => {
      dismissQuestion()
      if (await change(window.tolvane.discardComposeDraft(id))) close()
    })

  const closeUnsaved = () => {
    abandonEdits()
    close()
  }

  const leave = async () => {
    const refusalShowing = refusedToLeave()
    const saved = await saveBeforeLeaving()
    const step = minimizeStep({ saved: saved !== null, refusalShowing })
    if (step === 'confirm-close') ask('close', closeUnsaved)
    if (step !== 'close') return
    // Of a window's draft the background process takes care itself.
    if (saved && !popout && discardsOnMinimize(saved, compose.currentEditor())) {
      await window.tolvane.discardComposeDraft(id).then(accept, () => {})
    }
    close()
  }

  const moveOut = async () => {
    setIsPoppingOut(true)
    try {
      if (!(await saveBeforeLeaving())) return
      await withKeysHeld(() => window.tolvane.popOutCompose(id))
      close()
    } catch (failure) {
      setError(ipcErrorMessage(failure))
    } finally {
      setIsPoppingOut(false)
    }
  }

  return {
    question,
    dismissQuestion,
    isPoppingOut,
    send: () => void send(),
    undoSend: (goOn) =>
      once.undo(async () => {
        const stopped = await change(window.tolvane.cancelComposeSend(id))
        if (stopped?.state === 'editing') goOn()
      }),
    recheckSent: (goOn) =>
      once.recheck(async () => {
        const checked = await change(window.tolvane.recheckComposeSend(id))
        if (checked) setError(checked.state === 'send_unknown' ? NOT_IN_SENT : '')
        if (checked?.state === 'editing') goOn()
      }),
    discard() {
      if (discardNeedsConfirm(mode, attachments.length, editor)) ask('discard', discardNow)
      else discardNow()
    },
    minimize: () => once.leave(leave),
    popOut: () => once.leave(moveOut),
    addSignature: () =>
      once.leave(async () => {
        if (!(await saveBeforeLeaving())) return
        leaveDraft(id)
        sendWindowEvent(OPEN_SIGNATURE_EVENT)
      }),
  }
}
