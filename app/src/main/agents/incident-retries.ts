import type { Db } from '@tolvane/core/db/store.ts'
import { type AgentFailureIncident, AgentFailureRepo } from '@tolvane/core/repos/agents/agent-failures.ts'
import type { RetryOutcomeView } from '#shared/views/agent-runs.ts'
import type { AlertServices } from '../alerts/alert-services.ts'
import { AgentLock } from './agent-lock.ts'
import type { AgentRunner, PassRequest } from './agent-runner.ts'
import { outstandingOf } from './failure-history.ts'
import type { PassResult } from './pass-result.ts'
import { type AgentName, QUEUE_AGENTS } from './queue-agents.ts'
import type { StageRoutes } from './stage-routes.ts'

export interface IncidentRetriesOptions {
  readonly db: Db
  readonly runner: AgentRunner
  readonly routes: StageRoutes
  readonly notifyReviewed: AlertServices['notifyReviewed']
}

/** Where the route failed rather than some items, a retry is worth its calls only once the route is seen to work. */
const PROVIDER_CATEGORIES: readonly string[] = ['provider_exit', 'malformed_output', 'quota', 'provider_unavailable']

const ALREADY_DONE = 'Those items are already finished or no longer eligible. Nothing was retried.'

/** The user lets an agent do again what failed. Only what is still outstanding is run, and only on the route that failed. */
export class IncidentRetries {
  readonly #options: IncidentRetriesOptions
  /** One retry of each agent: those that waited for the same check would otherwise all begin when it ends. */
  readonly #retrying = new AgentLock<AgentName>()

  constructor(options: IncidentRetriesOptions) {
    this.#options = options
  }

  /** At most one pass. Whether it has made the incident good is for the pass's own record to say. */
  async retry(incidentId: string): Promise<RetryOutcomeView> {
    const { db, runner, routes } = this.#options
    const history = new AgentFailureRepo(db)
    const incident = history.recent(100).find(({ id, resolvedAt }) => id === incidentId && resolvedAt === null)
    if (!incident) return refused('This failure is no longer pending.')
    const { agent, category, mode, forceDraft } = incident
    const { name, stage, passSize } = QUEUE_AGENTS[agent]
    const outstanding = outstandingOf(db, incident, incident.targetIds)
    const refuse = (error: string) => refused(error, outstanding.length)
    const busy = () => refuse(`${name} is already running. Retry when it finishes.`)
    const close = () => {
      history.resolveIncident(incidentId)
      return refused(ALREADY_DONE)
    }

    if (outstanding.length === 0) return close()
    if (runner.isRunning(agent) || this.#retrying.held(agent)) return busy()
    const route = routes(stage)
    if (route.provider.id !== incident.provider) {
      return refuse('This agent now uses a different provider. Review its route in Connections before retrying.')
    }
    return this.#retrying.run(agent, busy, async () => {
      let targets = outstanding
      if (PROVIDER_CATEGORIES.includes(category)) {
        const { ok, message } = await route.check()
        if (!ok) return refuse(message)
        // The check took up to 90 seconds, in which a drain may have begun, or done the work.
        if (runner.isRunning(agent)) return busy()
        targets = outstandingOf(db, incident, incident.targetIds)
        if (targets.length === 0) return close()
      }
      const result = await this.#run(agent, targets.slice(0, passSize), { trigger: 'you', mode, forceDraft })
      return retried(incident, result, Math.max(0, targets.length - passSize))
    })
  }

  async #run(agent: AgentName, ids: readonly string[], request: PassRequest): Promise<PassResult<unknown>> {
    const { runner, notifyReviewed } = this.#options
    if (agent !== 'reviewer') return runner.run(agent, ids, request)
    const result = await runner.run(agent, ids, request)
    notifyReviewed(result.threads)
    return result
  }
}

/** A window can send anything as an incident's id. */
export function incidentIdFrom(value: unknown): string {
  if (typeof value === 'string' && value.length > 0 && value.length <= 64) return value
  throw new Error('Unknown agent failure incident.')
}

function refused(error: string, untouched = 0): RetryOutcomeView {
  return { completed: 0, failed: 0, untouched, error }
}

function retried(
  incident: AgentFailureIncident,
  { outcome, made }: PassResult<unknown>,
  leftOut: number,
): RetryOutcomeView {
  const { reviewed, failed, untouched = 0, failures = [] } = outcome
  const nothingTried = reviewed + failed === 0 // as with a spent quota, which is no error of a pass
  const error = outcome.error ?? (nothingTried ? failures[0]?.message : undefined)
  const note = noteOn(incident, made, failed === 0 && !error)
  return { completed: reviewed, failed, untouched: untouched + leftOut, ...(error && { error }), ...(note && { note }) }
}

function noteOn({ agent, mode, forceDraft }: AgentFailureIncident, made: number, isClean: boolean): string | null {
  if (agent === 'drafter' && mode === 'explicit' && made > 0) {
    // An incident keeps no instructions, and doesn't say who asked.
    return 'If this draft came from Vesk, it was written again without your instructions. Ask Vesk again to include them.'
  }
  if (forceDraft && made === 0 && isClean) {
    return 'The Drafter read the thread but wrote nothing. Dismiss this if you no longer need a reply.'
  }
  return null
}
