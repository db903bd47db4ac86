import type { Db } from '../../db/store.ts'
import type { AgentId } from '../../journal.ts'

/**
 * Which agent has read which thread, whether or not anything came of it. New mail from somebody else clears the marks
 * of its thread.
 */
export class ScanRepo {
  readonly #db: Db

  constructor(db: Db) {
    this.#db = db
  }

  mark(agent: AgentId, threadId: string, at = new Date()): void {
    const mark = this.#db.prepare(`
      INSERT INTO agent_scan (thread_id, agent, scanned_at) VALUES (?, ?, ?)
      ON CONFLICT (thread_id, agent) DO UPDATE SET scanned_at = excluded.scanned_at
    `)
    mark.run(threadId, agent, at.toISOString())
  }

  /** Lets the thread back into the agent's queue. */
  clear(agent: AgentId, threadId: string): void {
    this.#db.prepare('DELETE FROM agent_scan WHERE thread_id = ? AND agent = ?').run(threadId, agent)
  }

  /** Lets every thread back into the agent's queue, and returns how many it had read. */
  clearAll(agent: AgentId): number {
    return this.#db.prepare('DELETE FROM agent_scan WHERE agent = ?').run(agent).changes
  }

  scannedAt(agent: AgentId, threadId: string): string | null {
    const scannedAt = this.#db.prepare<[string, string], string>(
      'SELECT scanned_at FROM agent_scan WHERE thread_id = ? AND agent = ?',
    )
    return scannedAt.pluck().get(threadId, agent) ?? null
  }

  /** How many threads the agent has read. */
  count(agent: AgentId): number {
    return this.#db.prepare<[string], number>('SELECT count(*) FROM agent_scan WHERE agent = ?').pluck().get(agent) ?? 0
  }
}

/** Leaves out of an agent's queue what it has read. `thread` is the name that the query gives to the table. */
export function unscanned(agent: 'sorter' | 'tasker' | 'drafter', thread: string): string {
  return `NOT EXISTS (SELECT 1 FROM agent_scan WHERE agent_scan.thread_id = ${thread}.id AND agent_scan.agent = '${agent}')`
}
