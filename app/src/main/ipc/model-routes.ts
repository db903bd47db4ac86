import { type AvailabilityReport, STAGES } from '@tolvane/providers/provider.ts'
import { STAGE_LABELS } from '@tolvane/providers/routing.ts'
import type { ModelRouteCalls } from '#shared/bridge.ts'
import type { JevStatus } from '#shared/jev.ts'
import type { ProviderCheckView, ProviderRoute } from '#shared/views/model-routes.ts'
import { drainWaitingMail } from '../agents/drain-agents.ts'
import { JEV_AND_CODEX } from '../agents/jev-routes.ts'
import { QUEUE_AGENTS } from '../agents/queue-agents.ts'
import type { Services } from '../boot.ts'
import { asChoice, asId, refuse } from './arguments.ts'
import type { Handlers } from './handlers.ts'

export function modelRouteHandlers(services: Services): Handlers<ModelRouteCalls> {
  const { providers, jev, checkBriefProvider } = services
  return {
    providerRoutes: () => providerRoutes(services),
    connectAiProvider: async (target, startsAgain) => {
      // It starts a program, and a window may start no other.
      const codex = asChoice(target, ['codex-cli']) ?? refuse(`Unknown AI provider "${asId(target)}".`)
      await providers.connect(codex, { startsAgain: startsAgain === true })
      void drainWaitingMail(services, 'startup') // without a model the agents left alone what had come
      return providerRoutes(services)
    },
    checkAiProvider: (stage) =>
      stage === 'brief' ? checkBriefProvider(providers.for('brief')) : checkRouteToRetry(services),

    jevStatus: () => jev.status(),
    saveJevKey: (key) => jev.saveKey(key),
    removeJevKey: () => jev.removeKey(),
    checkJev: () => jev.check(),
    setJevStage: (stage, enabled) => jev.setStage(stage, enabled),
  }
}

/** All at once: a command-line agent takes a while to say whether it is signed in. */
async function providerRoutes({ providers, jev }: Services): Promise<ProviderRoute[]> {
  const status = await jev.status()
  const routes = STAGES.map(async (stage) => {
    const { name: stageName, why } = STAGE_LABELS[stage]
    if (jev.enabled(stage)) return { stage, stageName, why, ...jevRoute(status, await jev.codex.available()) }
    const route = providers.for(stage)
    const { kind, model } = route
    return { stage, stageName, why, target: providers.routing[stage], kind, model, ...(await route.available()) }
  })
  return Promise.all(routes)
}

function jevRoute(jev: JevStatus, codex: AvailabilityReport): Omit<ProviderRoute, 'stage' | 'stageName' | 'why'> {
  const isHeldBack = jev.suspended || jev.retryAt !== null
  const state = jev.verified ? 'verified' : jev.configured ? 'configured, needs verification' : 'not configured'
  const fallback = codex.available ? 'ready' : 'unavailable'
  const line = `Jev: ${state}${isHeldBack ? ', unavailable' : ''} · Codex fallback: ${fallback}`
  return {
    target: 'jev-hybrid',
    kind: 'api',
    model: JEV_AND_CODEX,
    available: (jev.verified && !isHeldBack) || codex.available,
    reason: line,
    detail: line,
  }
}

/** Proves the way that a retry of the latest open failure would take, with everything that belongs to it. */
async function checkRouteToRetry(services: Services): Promise<ProviderCheckView> {
  const { agentFailures, checkProvider, jev, providers } = services
  const failure = agentFailures.recent().find(({ resolvedAt }) => resolvedAt === null)
  const stage = failure ? QUEUE_AGENTS[failure.agent].stage : 'review'
  if (!jev.enabled(stage)) return checkProvider(providers.for(stage))
  const own = await jev.check()
  const codex = await checkProvider(jev.codex)
  return { ok: own.ok && codex.ok, message: `${own.message} Codex: ${codex.message}` }
}
