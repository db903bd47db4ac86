import { Briefer } from '@tolvane/agents/briefer/briefer.ts'
import { Learner } from '@tolvane/agents/learner/learner.ts'
import type { Db } from '@tolvane/core/db/store.ts'
import type { Journal } from '@tolvane/core/journal.ts'
import { SettingsRepo } from '@tolvane/core/repos/settings/settings.ts'
import type { SecretStore } from '@tolvane/core/secret-store.ts'
import { ProviderRegistry } from '@tolvane/providers/model-routes.ts'
import type { AlertServices } from '../alerts/alert-services.ts'
import { loadRouting } from '../configuration/routing-files.ts'
import type { Outside } from '../outside.ts'
import { AgentRunner, type AgentRunnerOptions } from './agent-runner.ts'
import type { DailyJob } from './daily-job.ts'
import { IncidentRetries } from './incident-retries.ts'
import { JevConnection } from './jev-connection.ts'
import { routesWithJev } from './jev-routes.ts'
import { type MorningBriefOptions, morningBrief } from './morning-brief.ts'
import { Proposals } from './proposals/proposals.ts'
import { type ProviderCheck, sharedProviderCheck, syntheticBriefProviderCheck } from './provider-checks.ts'
import { stageRoutes } from './stage-routes.ts'
import { VeskQuestions } from './vesk-questions.ts'

export interface AgentServices {
  readonly briefer: Briefer
  readonly briefJob: DailyJob
  readonly checkBriefProvider: ProviderCheck
  readonly checkProvider: ProviderCheck
  readonly jev: JevConnection
  readonly learner: Learner
  readonly proposals: Proposals
  readonly providers: ProviderRegistry
  readonly questions: VeskQuestions
  readonly retries: IncidentRetries
  readonly runner: AgentRunner
}

export interface AgentNeeds {
  readonly jevKey: SecretStore
  readonly alerts: AlertServices
  /** How far the mail is here, and nothing by which it could be changed. */
  readonly session: AgentRunnerOptions['session'] & MorningBriefOptions['session']
}

/**
 * All that lets the agents work. They get the store, the journal and a way to a model, and nothing by which they could reach
 * the mailbox: only the user sends, archives and moves.
 */
export function agentServices(
  db: Db,
  journal: Journal,
  outside: Outside,
  { jevKey, alerts, session }: AgentNeeds,
): AgentServices {
  const { desktop, clock, adapters, fetch } = outside
  const providers = new ProviderRegistry({ routing: loadRouting(desktop), adapters })
  const checkProvider = sharedProviderCheck()
  const settings = new SettingsRepo(db)
  const jev = new JevConnection({ settings, credentials: jevKey, providers, fetch })
  const routes = routesWithJev(jev, checkProvider, stageRoutes(providers, checkProvider))
  const runner = new AgentRunner({ db, journal, routes, clock, session })
  const profile = () => settings.profile()
  const isOnline = () => desktop.isOnline()
  const provider = providers.for('brief')
  const briefer = new Briefer({ db, journal, provider, profile })
  return {
    briefer,
    briefJob: morningBrief({ db, runner, briefer, provider, clock, isOnline, session, alerts }),
    checkBriefProvider: sharedProviderCheck(syntheticBriefProviderCheck),
    checkProvider,
    jev,
    learner: new Learner({ db, journal, provider: providers.for('learn'), profile }),
    proposals: new Proposals({ db, journal, runner }),
    providers,
    questions: new VeskQuestions({ db, journal, providers }),
    retries: new IncidentRetries({ db, runner, routes, notifyReviewed: alerts.notifyReviewed }),
    runner,
  }
}
