import type { Db } from '../../db/store.ts'

/** How far an agent may go by itself. Whatever is chosen, its work waits for the user: nobody acts on the level. */
export type Autonomy = 'suggest' | 'draft' | 'auto_low_risk'

export interface AgentSettings {
  readonly id: string
  readonly name: string
  readonly tagline: string | null
  /** 0 stops the agent altogether. */
  readonly enabled: number
  /** 0 leaves the agent to the user's asking. */
  readonly runsAutomatically: number
  readonly autonomy: Autonomy
  /** Below it, the agent holds back what it made. */
  readonly confidenceFloor: number
  readonly position: number
}

/** The one agent without a queue: it never runs unless it is asked. */
export const UNPROMPTED = 'vesk'

/** The agents in the order of the screens, which show these names and taglines. */
export const SEED = [
  { id: 'reviewer', name: 'Reviewer', tagline: 'Reads every message, scores urgency, decides what needs you' },
  { id: 'sorter', name: 'Sorter', tagline: 'Files each thread by location and organisation — never moves mail' },
  { id: 'tasker', name: 'Tasker', tagline: 'Turns commitments into tasks with owners and due dates' },
  { id: 'drafter', name: 'Drafter', tagline: 'Writes the reply, for you to approve' },
  { id: 'chaser', name: 'Chaser', tagline: 'Follows up on anything parked on someone else' },
  { id: 'vesk', name: 'Vesk', tagline: 'Works the thread or task in view and stages the next actions' },
] as const

/** Nothing sends mail by itself, so nobody can allow it. */
export const AUTO_SEND_AVAILABLE: boolean = false

export class AutonomyUnavailableError extends Error {
  override readonly name = 'AutonomyUnavailableError'
  readonly level: Autonomy

  constructor(level: Autonomy) {
    super(
      'Auto-send is not available: nothing in this build sends mail. The Drafter writes replies for you to approve; approving does not send them.',
    )
    this.level = level
  }
}

/** What the user has set for each agent. */
export class AgentRepo {
  readonly #db: Db

  constructor(db: Db) {
    this.#db = db
  }

  /** Adds the agents that the store doesn't know yet. What the user has set for the others stays. */
  ensureSeeded(): void {
    const insert = this.#db.prepare(`
      INSERT INTO agent (id, name, tagline, enabled, runs_automatically, autonomy, confidence_floor, position)
      VALUES (?, ?, ?, 1, ?, 'draft', 0.7, ?)
      ON CONFLICT (id) DO NOTHING
    `)
    this.#db.transaction(() => {
      for (const [position, { id, name, tagline }] of SEED.entries()) {
        insert.run(id, name, tagline, id === UNPROMPTED ? 0 : 1, position)
      }
    })()
  }

  all(): AgentSettings[] {
    return this.#db.prepare<[], AgentSettings>(`${SELECT_SETTINGS} ORDER BY position, id`).all()
  }

  get(agentId: string): AgentSettings | null {
    return this.#db.prepare<[string], AgentSettings>(`${SELECT_SETTINGS} WHERE id = ?`).get(agentId) ?? null
  }

  setAutonomy(agentId: string, level: Autonomy): void {
    if (level === 'auto_low_risk' && !AUTO_SEND_AVAILABLE) throw new AutonomyUnavailableError(level)
    this.#db.prepare('UPDATE agent SET autonomy = ? WHERE id = ?').run(level, agentId)
  }

  setEnabled(agentId: string, enabled: boolean): void {
    this.#db.prepare('UPDATE agent SET enabled = ? WHERE id = ?').run(enabled ? 1 : 0, agentId)
  }

  setRunsAutomatically(agentId: string, runsAutomatically: boolean): void {
    this.#db.prepare('UPDATE agent SET runs_automatically = ? WHERE id = ?').run(runsAutomatically ? 1 : 0, agentId)
  }

  /** Kept between 0.5 and 0.95: outside, the agent would hold back nothing, or everything. */
  setConfidenceFloor(agentId: string, floor: number): void {
    const kept = Math.max(0.5, Math.min(0.95, floor))
    this.#db.prepare('UPDATE agent SET confidence_floor = ? WHERE id = ?').run(kept, agentId)
  }
}

const SELECT_SETTINGS = `
  SELECT id, name, tagline, enabled, runs_automatically AS runsAutomatically, autonomy,
         confidence_floor AS confidenceFloor, position
    FROM agent`
