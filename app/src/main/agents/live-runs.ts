import type { Clock } from '@tolvane/core/clock.ts'
import type { AgentActivity, AgentPhase } from '#shared/views/agents.ts'

/** Who started a pass: the user, or one of the unattended causes. It changes nothing in what the pass does. */
export type Trigger = AgentActivity['trigger']

export type AgentProgress = Pick<AgentActivity, 'phase' | 'done' | 'total' | 'subject'>

/** A call may run into its limit of four minutes, and is then made once more. No live run is taken for a dead one. */
export const STALE_MS = 10 * 60_000

/** How whoever runs an agent tells what it is doing. */
export interface RunHandle {
  /** Leaves the counts as they are, and the subject too unless one is given. */
  phase(phase: AgentPhase, subject?: string | null): void
  /** For an agent that knows how far it is. Without a subject the last one stays. */
  advance(progress: AgentProgress): void
  end(): void
}

/** What the agents are doing at this moment, for windows to ask as often as they like. Gone with the process. */
export class LiveRuns {
  readonly #clock: Pick<Clock, 'now'>
  readonly #runs = new Map<string, { -readonly [Field in keyof AgentActivity]: AgentActivity[Field] }>()

  constructor(clock: Pick<Clock, 'now'>) {
    this.#clock = clock
  }

  begin(agent: string, trigger: Trigger): RunHandle {
    const now = () => this.#clock.now().toISOString()
    const startedAt = now()
    const idle: AgentProgress = { phase: 'reading', done: 0, total: 0, subject: null }
    const run = { agent, trigger, ...idle, startedAt, changedAt: startedAt }
    this.#runs.set(agent, run)
    return {
      phase: (phase, subject = run.subject) => void Object.assign(run, { phase, subject, changedAt: now() }),
      advance: ({ phase, done, total, subject }) =>
        void Object.assign(run, { phase, done, total, subject: subject ?? run.subject, changedAt: now() }),
      end: () => {
        if (this.#runs.get(agent) === run) this.#runs.delete(agent) // another run may have taken its place
      },
    }
  }

  /** The latest change first. A run that has been silent for too long has died without saying so. */
  active(): AgentActivity[] {
    const now = this.#clock.now().getTime()
    for (const { agent, changedAt } of this.#runs.values()) {
      if (now - Date.parse(changedAt) >= STALE_MS) this.#runs.delete(agent)
    }
    const latestFirst = (a: AgentActivity, b: AgentActivity) => Date.parse(b.changedAt) - Date.parse(a.changedAt)
    return [...this.#runs.values()].map((run) => ({ ...run })).sort(latestFirst)
  }
}
