/*
 * Measures how fast four queue agents work off their waiting threads when the model costs no
 * waiting time. A child process fills the profile, boot starts the services on it, and drained
 * then runs one agent after the other on the same database and the same model. What one agent
 * writes is therefore in the store when the next asks for its pending ids, so the order in AGENTS
 * is part of the measurement.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Db } from '@tolvane/core/db/store.ts'
import { FakeDesktop } from '@tolvane/testkit/fake-desktop.ts'
import { fakeOutside } from '@tolvane/testkit/fake-outside.ts'
import { drainQueue } from '../app/src/main/agents/drain-queue.ts'
import { pendingAgentIds } from '../app/src/main/agents/failure-history.ts'
import { type AgentName, QUEUE_AGENTS } from '../app/src/main/agents/queue-agents.ts'
import { boot, type Services } from '../app/src/main/boot.ts'
import type { Figure, Group } from './figures.ts'
import { InstantModel } from './instant-model.ts'
import { Turns } from './turns.ts'

const MESSAGES = 100_000
const BACKLOG = 1000
/** The Chaser has no backlog: it follows up on tasks. */
const AGENTS = ['reviewer', 'sorter', 'tasker', 'drafter'] as const
const FILLING = path.join(import.meta.dirname, 'fill-long-profile.ts')

export default {
  title: `A backlog of ${BACKLOG} threads for the agents, with a model that answers at once`,
  async measure() {
    const folder = mkdtempSync(path.join(tmpdir(), 'tolvane-bench-'))
    const desktop = new FakeDesktop(folder)
    console.debug = () => {} // the log of all passes
    try {
      mkdirSync(desktop.path('userData'))
      // The call blocks until the child has ended and throws if it failed, so boot finds a
      // finished store.
      execFileSync(process.execPath, [FILLING, desktop.path('userData'), String(MESSAGES)])
      const model = new InstantModel()
      const services = boot({ ...fakeOutside(desktop), adapters: { 'codex-cli': model } })
      forgetJudgements(services.db)
      const figures: Figure[] = []
      for (const name of AGENTS) figures.push(...(await drained(services, name, model)))
      return figures
    } finally {
      await desktop.lifecycle.quit()
      rmSync(folder, { recursive: true })
    }
  },
} satisfies Group

/** The Reviewer takes up the threads of the last weeks only, so all of these have to wait for it. */
function forgetJudgements(db: Db): void {
  db.exec(`
    DELETE FROM classification
     WHERE thread_id IN (SELECT id FROM thread ORDER BY last_message_at DESC LIMIT ${2 * BACKLOG})
  `)
  db.pragma('wal_checkpoint(TRUNCATE)') // else the agents' first change has to tidy up after this one
}

async function drained({ db, runner }: Services, name: AgentName, model: InstantModel): Promise<Figure[]> {
  const { passSize } = QUEUE_AGENTS[name]
  // Both numbers are copied before the first pass, while the model goes on counting and is never
  // reset between agents.
  const { calls, thoughtMs } = model
  const turns = new Turns()
  // maxPasses rounds up: a passSize of 30 would allow 34 passes for 1,000 threads.
  const { reviewed } = await drainQueue({
    next: () => pendingAgentIds(db, name, passSize),
    pass: (ids) => runner.run(name, ids, { trigger: 'startup' }),
    maxPasses: Math.ceil(BACKLOG / passSize),
  })
  turns.end()
  // If the turns took 900 ms and thoughtMs rose from 200 to 500 meanwhile, 600 ms are the agent's
  // own.
  const ownMs = turns.totalMs - (model.thoughtMs - thoughtMs)
  return [
    { name: `${name}: calls for ${reviewed}`, value: model.calls - calls, unit: 'calls' },
    { name: `${name}: our own time for each`, value: ownMs / reviewed, unit: 'ms', limit: 5 },
    { name: `${name}: blocks`, value: turns.longestMs, unit: 'ms', limit: 50 },
  ]
}
