import type { Undoable } from '#shared/bridge.ts'
import { ipcErrorMessage } from '../../ipc-error-message.ts'

/** The sentence for so many changes. Rows that were already as asked don't count. */
export type Describe = (count: number) => string

/** What has to be said of rows that stayed as they were, unless they were as asked already. */
export type Explain = (unchangedIds: readonly string[]) => Promise<string | undefined>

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
  explain?: Explain,
): Promise<RowRunOutcome> {
  const undo: string[] = []
  const unchanged: string[] = []
  for (const [done, id] of ids.entries()) {
    try {
      const actionId = await what(id)
      if (actionId) undo.push(actionId)
      else unchanged.push(id)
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
  const why = unchanged.length > 0 ? await explain?.(unchanged) : undefined
  const result = { completedTargetIds: ids, remainingTargetIds: [], undo }
  if (undo.length === 0) return { ...result, state: 'neutral', text: why ?? 'Already the case — nothing changed' }
  return { ...result, state: 'success', text: describe(undo.length) + (why ? ` · ${why}` : '') }
}

function failureText(message: string, done: number, asked: number, canUndo: boolean): string {
  if (done === 0) return message
  const sentence = /[.!?]$/.test(message) ? message : `${message}.`
  return `${sentence} ${done} of ${asked} completed${canUndo ? '; successful changes can be undone.' : '.'}`
}
