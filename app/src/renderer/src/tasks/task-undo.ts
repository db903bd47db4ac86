import { ipcErrorMessage } from '../ipc-error-message.ts'

/** A change that can be taken back. */
export interface TaskUndoState {
  readonly actionId: string
  /** What was done, for the bar beside its button. */
  readonly what: string
}

export interface TaskUndoResolution {
  /** What to offer now. A reversal that failed has changed nothing, and can be tried again. */
  readonly undo: TaskUndoState | null
  readonly error: string | null
  readonly changed: boolean
}

/** The action that is being taken back. One object for as long as its screen is there. */
export interface TaskUndoFlight {
  current: string | null
}

export type TaskUndoAttempt =
  { readonly started: false } | { readonly started: true; readonly resolution: Promise<TaskUndoResolution> }

export type TaskUndoOutcome = { readonly ok: true } | { readonly ok: false; readonly cause: unknown }

export function resolveTaskUndo(undo: TaskUndoState, outcome: TaskUndoOutcome): TaskUndoResolution {
  if (outcome.ok) return { undo: null, error: null, changed: true }
  return { undo, error: ipcErrorMessage(outcome.cause), changed: false }
}

/**
 * One at a time, also when the button is pressed again before it is drawn as disabled: the second would fail for what the
 * first has just done, and offer it once more.
 */
export function startTaskUndo(
  undo: TaskUndoState,
  flight: TaskUndoFlight,
  reverse: (actionId: string) => Promise<unknown>,
): TaskUndoAttempt {
  if (flight.current !== null) return { started: false }
  flight.current = undo.actionId
  const land = (outcome: TaskUndoOutcome) => {
    flight.current = null
    return resolveTaskUndo(undo, outcome)
  }
  const resolution = Promise.try(reverse, undo.actionId).then(
    () => land({ ok: true }),
    (cause: unknown) => land({ ok: false, cause }),
  )
  return { started: true, resolution }
}
