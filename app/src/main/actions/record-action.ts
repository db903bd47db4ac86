import type { Db } from '@tolvane/core/db/store.ts'
import type { Journal } from '@tolvane/core/journal.ts'
import type { Inverses } from './action-types.ts'

export interface ActionDeps {
  readonly db: Db
  readonly journal: Journal
  /** "vesk" when the user accepts what the assistant suggests, "system" for all else that the user does. */
  readonly agent: 'system' | 'vesk'
  /** The answer that suggested it. */
  readonly fromChat?: string
}

/** What was done, for the Activity log (`summary`, `payload`) and for its undo. */
export type UserAction = {
  readonly [Type in keyof Inverses]: {
    readonly type: Type
    readonly summary: string
    readonly payload: object
    readonly inverse: Inverses[Type]
  }
}[keyof Inverses]

/** Call it in the transaction of the change. Gives the id of the journal entry. */
export function recordAction(
  { journal, agent, fromChat }: ActionDeps,
  target: { readonly targetKind: 'thread' | 'task' | 'draft' | 'memory'; readonly targetId: string },
  { payload, ...action }: UserAction,
): string {
  return journal.record({ ...action, ...target, agent, payload: { ...payload, fromChat } })
}
