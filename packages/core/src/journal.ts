import { randomUUID } from 'node:crypto'
import { addDays, startOfDay } from './days.ts'
import type { Db } from './db/store.ts'

/** `system` stands for the user's own actions too. */
export type AgentId = 'reviewer' | 'sorter' | 'tasker' | 'drafter' | 'chaser' | 'vesk' | 'system'

export type ActionInput = {
  readonly agent: AgentId
  readonly type: string
  readonly targetKind: string
  readonly targetId: string
  /** One sentence for the Activity log. What it tells of may be gone when somebody reads it. */
  readonly summary: string
  readonly payload?: Readonly<Record<string, unknown>>
  readonly confidence?: number
  /** The action reached outside the store: mail was sent, or the mailbox changed. */
  readonly hasSideEffect?: boolean
} & (
  | { readonly reversible?: true /** What the type's undo handler needs. */; readonly inverse: unknown }
  | { readonly reversible: false; readonly inverse?: unknown }
)

export interface ActionRow {
  readonly id: string
  readonly agent: AgentId
  readonly type: string
  readonly target_kind: string
  readonly target_id: string
  readonly summary: string
  readonly payload: string
  readonly inverse_payload: string | null
  readonly confidence: number | null
  readonly has_side_effect: number
  readonly created_at: string
  readonly undone_at: string | null
  readonly undone_by: UndoneBy | null
}

export type UndoneBy = 'user' | 'system'

export interface UndoContext {
  readonly db: Db
  readonly action: ActionRow
}

/** Puts the prior state back. All its work in the store is done when it returns. */
export type UndoHandler = (context: UndoContext, inverse: unknown) => void | Promise<void>

export class UnknownActionTypeError extends Error {
  override readonly name = 'UnknownActionTypeError'
  readonly type: string

  constructor(type: string) {
    super(
      `No undo handler registered for action type "${type}". Register one before recording actions of this type, or record it with reversible: false.`,
    )
    this.type = type
  }
}

export class NotReversibleError extends Error {
  override readonly name = 'NotReversibleError'
  readonly actionId: string

  constructor(actionId: string) {
    super(`Action ${actionId} was recorded as not reversible.`)
    this.actionId = actionId
  }
}

/** What the user, the agents and the system did, each with what undoes it. Nothing else writes the table `action`. */
export class Journal {
  readonly #db: Db
  readonly #undoHandlers = new Map<string, UndoHandler>()

  constructor(db: Db) {
    this.#db = db
  }

  /** Once for each type of action that can be undone, before anything records one. */
  register(type: string, handler: UndoHandler): this {
    if (this.#undoHandlers.has(type)) throw new Error(`Undo handler for "${type}" is already registered.`)
    this.#undoHandlers.set(type, handler)
    return this
  }

  registeredTypes(): string[] {
    return [...this.#undoHandlers.keys()]
  }

  /** Call it in the transaction of the change it tells of, so that neither can exist without the other. */
  record(input: ActionInput): string {
    const reversible = input.reversible !== false
    if (reversible && !this.#undoHandlers.has(input.type)) throw new UnknownActionTypeError(input.type)
    const id = randomUUID()
    const insert = this.#db.prepare(`
      INSERT INTO action (id, agent, type, target_kind, target_id, summary, payload, inverse_payload, confidence,
                          has_side_effect, created_at)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)
    `)
    insert.run(
      id,
      input.agent,
      input.type,
      input.targetKind,
      input.targetId,
      input.summary,
      JSON.stringify(input.payload ?? {}),
      reversible ? JSON.stringify(input.inverse ?? null) : null,
      input.confidence ?? null,
      input.hasSideEffect ? 1 : 0,
      new Date().toISOString(),
    )
    return id
  }

  get(actionId: string): ActionRow | null {
    return this.#db.prepare<[string], ActionRow>('SELECT * FROM action WHERE id = ?').get(actionId) ?? null
  }

  /** Whether the same has been done to the target again, and stands. */
  isDoneAgain(actionId: string): boolean {
    const again = this.#db.prepare(`
      SELECT 1 FROM action JOIN action AS later USING (type, target_kind, target_id)
       WHERE action.id = ? AND later.undone_at IS NULL
         AND (later.created_at, later.rowid) > (action.created_at, action.rowid)
    `)
    return again.get(actionId) !== undefined
  }

  /** Several places offer the same undo, so one that is already done is no fault. */
  async undo(actionId: string, by: UndoneBy = 'user'): Promise<void> {
    const action = this.get(actionId)
    if (!action) throw new Error(`No such action: ${actionId}`)
    if (action.undone_at) return
    if (action.inverse_payload === null) throw new NotReversibleError(actionId)
    const handler = this.#undoHandlers.get(action.type)
    if (!handler) throw new UnknownActionTypeError(action.type)

    const pending = handler({ db: this.#db, action }, JSON.parse(action.inverse_payload))
    if (pending) await pending // a needless wait would let a second undo of the same action in before the mark below
    this.markUndone(actionId, by)
  }

  /** For what has put the prior state back without a handler. */
  markUndone(actionId: string, by: UndoneBy): void {
    this.#db
      .prepare('UPDATE action SET undone_at = ?, undone_by = ? WHERE id = ? AND undone_at IS NULL')
      .run(new Date().toISOString(), by, actionId)
  }

  /** What the action did is there again. */
  markDone(actionId: string): void {
    this.#db.prepare('UPDATE action SET undone_at = NULL, undone_by = NULL WHERE id = ?').run(actionId)
  }

  /** The newest first. */
  recent(limit = 100, agent?: AgentId): ActionRow[] {
    if (!agent) {
      return this.#db
        .prepare<[number], ActionRow>('SELECT * FROM action ORDER BY created_at DESC, rowid DESC LIMIT ?')
        .all(limit)
    }
    return this.#db
      .prepare<[string, number], ActionRow>(
        'SELECT * FROM action WHERE agent = ? ORDER BY created_at DESC, rowid DESC LIMIT ?',
      )
      .all(agent, limit)
  }

  countWithSideEffects(since = ''): number {
    return (
      this.#db
        .prepare<[string], number>('SELECT count(*) FROM action WHERE has_side_effect = 1 AND created_at >= ?')
        .pluck()
        .get(since) ?? 0
    )
  }

  /** The newest first. */
  withSideEffects(since = ''): ActionRow[] {
    return this.#db
      .prepare<[string], ActionRow>(
        'SELECT * FROM action WHERE has_side_effect = 1 AND created_at >= ? ORDER BY created_at DESC, rowid DESC',
      )
      .all(since)
  }

  /** Of a local day, from midnight to midnight on this machine. */
  countsForDay(day: string): { total: number; reversed: number } {
    const counts = this.#db
      .prepare<[string, string], { total: number; reversed: number }>(`
        SELECT count(*) AS total, count(undone_at) AS reversed
          FROM action WHERE created_at >= ? AND created_at < ?
      `)
      .get(startOfDay(day).toISOString(), startOfDay(addDays(day, 1)).toISOString())
    return counts ?? { total: 0, reversed: 0 }
  }
}
