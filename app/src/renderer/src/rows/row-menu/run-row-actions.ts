import type { Undoable } from '#shared/bridge.ts'
import { ipcErrorMessage } from '../../ipc-error-message.ts'

/** The sentence for so many changes. Rows that were already as asked don't count. */
export type Describe = (count: number) => string

export interface RowRunOutcome {
  /** Neutral when every row was already as asked. */
  readonly state: 'success' | 'neutral' | 'error'
  readonly text: string
  readonly completedTargetIds: readonly string[]
  /** After a failure: the row that failed and those behind it. */
  readonly remainingTargetIds: readonly string[]
  /** The journal's entries, in the order in which they were written. */
  readonly undo: readonly string[]
}

/** One row after the other, up to the first failure: rows changed side by side would leave nobody knowing which are done. */
export async function runRowActionsSequentially(
  ids: readonly string[],
  what: (id: string) => Promise<Undoable>,
  describe: Describe,
): Promise<RowRunOutcome> {
  const undo: string[] = []
  for (const [done, id] of ids.entries()) {
    try {
      const actionId = await what(id)
      if (actionId) undo.push(actionId)
    } catch (error) {
      return {
        state: 'error',
        text: failureText(ipcErrorMessage(error), done, ids.length, undo.length > 0),
        completedTargetIds: ids.slice(0, done),
        remainingTargetIds: ids.slice(done),
        undo,
      }
    }
  }
  const result = { completedTargetIds: ids, remainingTargetIds: [], undo }
  if (undo.length === 0) return { ...result, state: 'neutral', text: 'Already the case — nothing changed' }
  return { ...result, state: 'success', text: describe(undo.length) }
}

/** Behind a menu item that acts on more than the clicked row: " 6 threads". */
export function countSuffix(count: number, noun: string): string {
  return count > 1 ? ` ${count} ${noun}s` : ''
}

/** "1 task", "0 tasks". */
export function plural(count: number, noun: string): string {
  return `${count} ${noun}${count === 1 ? '' : 's'}`
}

function failureText(message: string, done: number, asked: number, canUndo: boolean): string {
  if (done === 0) return message
  const sentence = /[.!?]$/.test(message) ? message : `${message}.`
  return `${sentence} ${done} of ${asked} completed${canUndo ? '; successful changes can be undone.' : '.'}`
}
