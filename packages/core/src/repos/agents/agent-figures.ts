import { localDay, startOfDay } from '../../days.ts'
import type { Db } from '../../db/store.ts'
import type { SEED } from './agents.ts'

export type BuiltAgent = (typeof SEED)[number]['id']

/** Where it stands that the agent has looked at something, and when. */
const EXAMINED: Readonly<Record<BuiltAgent, { readonly at: string; readonly from: string }>> = {
  reviewer: { at: 'created_at', from: `classification WHERE agent = 'reviewer'` },
  sorter: { at: 'scanned_at', from: `agent_scan WHERE agent = 'sorter'` },
  tasker: { at: 'scanned_at', from: `agent_scan WHERE agent = 'tasker'` },
  drafter: { at: 'scanned_at', from: `agent_scan WHERE agent = 'drafter'` },
  chaser: {
    at: 'created_at',
    from: `action WHERE agent = 'chaser' AND (type = 'nudge.write' OR (type = 'nudge.skip' AND target_kind = 'task'))`,
  },
  vesk: { at: 'created_at', from: `action WHERE agent = 'vesk' AND type = 'vesk.answer'` },
}

/** How much each agent does, and where the user disagrees with it. */
export class AgentFigures {
  readonly #db: Db

  constructor(db: Db) {
    this.#db = db
  }

  /** What it did today and nobody has undone; `output` counts the entries of the given types only. */
  actionsToday(agent: BuiltAgent, outputTypes: readonly string[]): { all: number; output: number } {
    const count = this.#db.prepare<unknown[], { all: number; output: number }>(`
      SELECT count(*) AS "all", count(*) FILTER (WHERE type IN (SELECT value FROM json_each(@types))) AS output
        FROM action
       WHERE agent = @agent AND created_at >= @midnight AND undone_at IS NULL
    `)
    const today = count.get({ agent, types: JSON.stringify(outputTypes), midnight: midnight() })
    return today as { all: number; output: number } // an aggregate always has its one row
  }

  /** What it has looked at, also where nothing came of it. */
  examined(agent: BuiltAgent): { today: number; lastAt: string | null } {
    const { at, from } = EXAMINED[agent]
    const today = this.#db.prepare<[string], number>(`SELECT count(*) FROM ${from} AND ${at} >= ?`)
    const last = this.#db.prepare<[], string>(`SELECT ${at} FROM ${from} ORDER BY ${at} DESC LIMIT 1`)
    return { today: today.pluck().get(midnight()) ?? 0, lastAt: last.pluck().get() ?? null }
  }

  /** What the user has found wrong, the latest first, and whether a rule came of it. */
  disagreements(agent: BuiltAgent, limit = 6): { summary: string; ruleWritten: boolean }[] {
    const wrong = this.#db.prepare<unknown[], { summary: string; ruleWritten: number }>(`
      SELECT action.summary,
             EXISTS (SELECT 1 FROM rule WHERE created_from_feedback_id = feedback.id) AS ruleWritten
        FROM feedback JOIN action ON action.id = feedback.action_id
       WHERE feedback.verdict = 'wrong' AND action.agent = ?
       ORDER BY feedback.created_at DESC, feedback.rowid DESC
       LIMIT ?
    `)
    return wrong.all(agent, limit).map((row) => ({ ...row, ruleWritten: row.ruleWritten === 1 }))
  }
}

function midnight(): string {
  return startOfDay(localDay(new Date())).toISOString()
}
