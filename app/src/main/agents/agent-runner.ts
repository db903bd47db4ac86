import type { AgentPassResult } from '@tolvane/agents/pass/agent-pass.ts'
import type { Clock } from '@tolvane/core/clock.ts'
import type { Db } from '@tolvane/core/db/store.ts'
import type { Journal } from '@tolvane/core/journal.ts'
import { AgentRepo } from '@tolvane/core/repos/agents/agents.ts'
import { SettingsRepo } from '@tolvane/core/repos/settings/settings.ts'
import type { AvailabilityReport } from '@tolvane/providers/provider.ts'
import type { AgentActivity } from '#shared/views/agents.ts'
import { whyUnanswerable } from '../mailbox/account-rules.ts'
import { syncLegacyComposerDrafts } from '../sending/agent-drafts.ts'
import { type MailboxSession, OWN_MAIL_TO_COME } from '../session/mailbox-session.ts'
import { AgentLock } from './agent-lock.ts'
import {
  pendingAgentIds,
  type RecordedPass,
  type RunRequest,
  recordAgentResult,
  recordProviderUnavailable,
} from './failure-history.ts'
import { type AgentProgress, LiveRuns, type RunHandle, type Trigger } from './live-runs.ts'
import { type PassResult, refusal, toPassResult } from './pass-result.ts'
import { type AgentName, type OutcomeOf, QUEUE_AGENTS, type QueueAgent, type Work } from './queue-agents.ts'
import { RefusedThreads } from './refused-threads.ts'
import type { StageRoute, StageRoutes } from './stage-routes.ts'

export interface AgentRunnerOptions {
  readonly db: Db
  readonly journal: Journal
  readonly routes: StageRoutes
  readonly clock: Clock
  readonly session: Pick<MailboxSession, 'becomesWhole' | 'lacksOwnMail' | 'callAgents'>
}

/** Left out, the pass takes its items from the agent's queue, and the Drafter judges for itself. */
export interface PassRequest extends Partial<RunRequest> {
  readonly trigger: Trigger
  /** What the reply is to say, to the one thread that is named. */
  readonly instructions?: string
}

/**
 * Every pass of an agent with a queue goes through here, whoever asks for it: a window, a drain, the assistant or a retry.
 * So what runs unattended overnight is exactly what the button runs.
 *
 *     runner.run('tasker', 24, { trigger: 'you' })
 *     runner.run('drafter', [threadId], { trigger: 'you', mode: 'explicit', forceDraft: true, instructions })
 */
export class AgentRunner {
  /** What the drains leave alone for a while. */
  readonly refused: RefusedThreads
  readonly #options: AgentRunnerOptions
  readonly #lock = new AgentLock<AgentName>()
  readonly #live: LiveRuns
  /** Of whom somebody waits until they are free. */
  readonly #awaited = new Set<AgentName>()

  constructor(options: AgentRunnerOptions) {
    this.#options = options
    this.refused = new RefusedThreads(options.db, options.clock)
    this.#live = new LiveRuns(options.clock)
  }

  /** What runs at this moment. */
  activity(): AgentActivity[] {
    return this.#live.active()
  }

  isRunning(agent: AgentName): boolean {
    return this.#lock.held(agent)
  }

  /** Whether the agent's model answers at all. This costs a call. */
  async answers(agent: AgentName): Promise<boolean> {
    return (await this.#options.routes(QUEUE_AGENTS[agent].stage).check()).ok
  }

  /** Does the work as soon as nobody has the agent. Of all who ask for it meanwhile, one gets it done. */
  onceFree(agent: AgentName, work: () => Promise<void>): void {
    if (this.#awaited.has(agent)) return
    this.#awaited.add(agent)
    void this.#lock.free(agent).then(() => {
      this.#awaited.delete(agent)
      return work()
    })
  }

  /**
   * One pass. What keeps it from running or ends it early is told in its outcome: this fails only when the store does, or
   * when the request makes no sense.
   */
  run<Name extends AgentName>(
    name: Name,
    work: Work,
    { trigger, mode = 'queue', forceDraft = false, instructions }: PassRequest,
  ): Promise<PassResult<OutcomeOf<Name>>> {
    const agent: QueueAgent<OutcomeOf<Name>> = QUEUE_AGENTS[name]
    const busy = () => refusal(agent.busy ?? `${agent.name} is already running. It will pick this up.`)
    return this.#lock.run(name, busy, async () => {
      if (mode === 'queue' && (await this.#mustWait(trigger))) return refusal(OWN_MAIL_TO_COME)
      const route = this.#options.routes(agent.stage)
      const pass = { agent: name, provider: route.provider.id, trigger, mode, forceDraft }
      const obstacle = await this.#obstacle(route, pass, work)
      if (obstacle) return refusal(obstacle)
      const live = this.#live.begin(name, trigger)
      try {
        return await this.#pass(agent, pass, work, { live, route, instructions })
      } finally {
        live.end()
      }
    })
  }

  /** What wants to start by itself then begins once, with the end of the sync. */
  async #mustWait(trigger: Trigger): Promise<boolean> {
    const { session } = this.#options
    if (trigger === 'you') return session.lacksOwnMail
    if (await session.becomesWhole()) return false
    session.callAgents()
    return true
  }

  /** Why the pass can't begin, found out before it costs a call. An agent that is off still tells of a route that is down. */
  async #obstacle(route: StageRoute, pass: RecordedPass, work: Work): Promise<string | null> {
    const { db } = this.#options
    const { name, turnedOff } = QUEUE_AGENTS[pass.agent]
    const { available, reason } = await availabilityOf(route)
    if (!db.open) return 'The local store is not open.' // the application has quit meanwhile
    if (!available) {
      recordProviderUnavailable(db, pass, work)
      return reason ?? `The ${pass.provider} route is unavailable.`
    }
    const isOff = new AgentRepo(db).get(pass.agent)?.enabled === 0
    if (isOff) return turnedOff ?? `${name} is turned off in the local store.`
    return pass.forceDraft && typeof work !== 'number' ? whyUnanswerable(db, work[0]) : null
  }

  async #pass<Outcome>(
    agent: QueueAgent<Outcome>,
    pass: RecordedPass,
    work: Work,
    { live, route, instructions }: { live: RunHandle; route: StageRoute; instructions?: string },
  ): Promise<PassResult<Outcome>> {
    const { db, journal } = this.#options
    const { agent: name, forceDraft, mode } = pass
    const ids = typeof work === 'number' ? pendingAgentIds(db, name, work) : work
    const options = {
      db,
      journal,
      provider: route.provider,
      jev: route.jev,
      confidenceFloor: new AgentRepo(db).get(name)?.confidenceFloor,
      profile: new SettingsRepo(db).profile(),
      onProgress: ({ done, total }: { done: number; total: number }) => {
        live.phase('thinking')
        console.debug(`[${name}] ${done + 1}/${total}`)
      },
    }
    const report = (progress: AgentProgress) => reportProgress(name, live, progress)
    const isAsked = mode === 'explicit'
    const result = await agent.pass(options, ids, { isAsked, instructions, forceDraft, report })
    const ended = toPassResult(agent, result)
    if (db.open) this.#conclude(agent, pass, ids, result, ended) // else the application has quit meanwhile
    return ended
  }

  #conclude<Outcome>(
    agent: QueueAgent<Outcome>,
    pass: RecordedPass,
    ids: readonly string[],
    result: AgentPassResult<Outcome>,
    { made, outcome: { reviewed, held, failed, durationMs } }: PassResult<Outcome>,
  ): void {
    const { db } = this.#options
    const processedIds = result.outcomes.map(agent.idOf)
    const draftedIds = result.outcomes.filter((outcome) => agent.made(outcome) > 0).map(agent.idOf)
    recordAgentResult(db, pass, { ...result, processedIds, draftedIds }, ids)
    if (agent.writesDrafts) syncLegacyComposerDrafts(db)
    const counts = agent.passed({ read: reviewed, made, held })
    const sent = agent.writesDrafts ? ' · nothing sent' : ''
    console.debug(`[${pass.agent}] (${pass.trigger}) ${counts}, failed ${failed} in ${durationMs}ms${sent}`)
  }
}

async function availabilityOf(route: StageRoute): Promise<AvailabilityReport> {
  try {
    return await route.available()
  } catch {
    return { available: false, reason: 'The provider connection could not be checked.' }
  }
}

/** The log is a plain file outside the encrypted store, so it gets the counts alone. */
function reportProgress(agent: AgentName, live: RunHandle, progress: AgentProgress): void {
  const { phase, done, total } = progress
  live.advance(progress)
  if (phase === 'saving' || (phase === 'finished' && done === 0)) console.debug(`[${agent}] ${done}/${total}`)
}
