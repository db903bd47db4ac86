import { JEV_MODEL } from '@tolvane/providers/jev-client.ts'
import type { ProviderRegistry } from '@tolvane/providers/model-routes.ts'
import { STAGES } from '@tolvane/providers/provider.ts'
import { STAGE_LABELS } from '@tolvane/providers/routing.ts'
import type { ModelRouteCalls } from '#shared/bridge.ts'
import type { JevStatus } from '#shared/jev.ts'
import type { ProviderRoute } from '#shared/views/model-routes.ts'
import type { Services } from '../boot.ts'
import { asChoice, refuse } from './arguments.ts'
import type { Handlers } from './handlers.ts'

type Answered = Pick<ModelRouteCalls, 'providerRoutes' | 'connectAiProvider' | 'jevStatus'>

export function modelRouteHandlers({ providers }: Services): Handlers<Answered> {
  return {
    providerRoutes: () => providerRoutes(providers),
    connectAiProvider: async (target) => {
      // It starts a program, and a window may start no other.
      await providers.connect(asChoice(target, ['codex-cli']) ?? refuse(`Unknown AI provider "${target}".`))
      return providerRoutes(providers)
    },
    jevStatus: () => JEV_OFF, // no stage can use it yet
  }
}

/** All at once: a command-line agent takes a while to say whether it is signed in. */
function providerRoutes(providers: ProviderRegistry): Promise<ProviderRoute[]> {
  const routes = STAGES.map(async (stage) => {
    const { name: stageName, why } = STAGE_LABELS[stage]
    const route = providers.for(stage)
    const { kind, model } = route
    return { stage, stageName, why, target: providers.routing[stage], kind, model, ...(await route.available()) }
  })
  return Promise.all(routes)
}

const NO_CALLS = { cliCalls: 0, enrichment: 0, fallback: 0, fast: 0 }

const JEV_OFF: JevStatus = {
  configured: false,
  verified: false,
  suspended: false,
  retryAt: null,
  problem: null,
  storageError: false,
  review: false,
  sort: false,
  model: JEV_MODEL,
  counters: { requests: 0, failures: 0, inputTokens: 0, outputTokens: 0, durationMs: 0 },
  reviewer: NO_CALLS,
  sorter: NO_CALLS,
}
