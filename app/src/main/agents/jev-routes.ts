import type { JevConnection } from './jev-connection.ts'
import type { ProviderCheck } from './provider-checks.ts'
import type { StageRoutes } from './stage-routes.ts'

/** What the screens call the two together. */
export const JEV_AND_CODEX = 'Jev + Codex'

/** Stages that Jev assists run on Jev and Codex together, all others as they would without it. */
export function routesWithJev(jev: JevConnection, checkProvider: ProviderCheck, routes: StageRoutes): StageRoutes {
  return (stage) => {
    if (!jev.enabled(stage)) return routes(stage)
    return {
      provider: jev.codex,
      jev,
      available: () => jev.available(stage),
      /** Either of them gets the work done. */
      async check() {
        const own = await jev.check()
        if (own.ok) return own
        const { ok, message } = await checkProvider(jev.codex)
        return { ok, message: `${own.message} ${message}` }
      },
    }
  }
}
