import type { ComposeDraftView } from '#shared/views/compose.ts'
import { composeAutoFocus } from '../../../compose/auto-focus.ts'
import { noticeOf } from './inbox-state.ts'
import type { Transition } from './list-transitions.ts'

/** Under the list. It stays there when the list shows another folder. Asked for again, it has the caret again. */
export const draftOpened =
  ({ id, mode }: ComposeDraftView): Transition =>
  (state) => ({ ...state, composer: { draftId: id, autoFocus: composeAutoFocus(mode), key: Date.now() } })

/** One that is open elsewhere now, or that the user has closed. */
export const draftClosed =
  (draftId: string): Transition =>
  (state) =>
    state.composer?.draftId === draftId ? { ...state, composer: undefined } : state

export const draftSent =
  (draftId: string, line: string): Transition =>
  (state) => ({ ...draftClosed(draftId)(state), notice: noticeOf(line, 6) })

export const draftsChanged: Transition = (state) => ({ ...state, draftChanges: state.draftChanges + 1 })
