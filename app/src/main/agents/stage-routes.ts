import type { ProviderRegistry } from '@tolvane/providers/model-routes.ts'
import type { AvailabilityReport, ProviderAdapter, Stage } from '@tolvane/providers/provider.ts'
import type { ProviderCheckView } from '#shared/views/model-routes.ts'
import type { JevConnection } from './jev-connection.ts'
import type { ProviderCheck } from './provider-checks.ts'

/** The way to a model that a stage has right now. */
export interface StageRoute {
  readonly provider: ProviderAdapter
  /** Decides beside the provider, where the user wants that. */
  readonly jev?: JevConnection
  available(): Promise<AvailabilityReport>
  /** Proves it with a paid call. */
  check(): Promise<ProviderCheckView>
}

export type StageRoutes = (stage: Stage) => StageRoute

export function stageRoutes(providers: ProviderRegistry, checkProvider: ProviderCheck): StageRoutes {
  return (stage) => {
    const provider = providers.for(stage)
    return { provider, available: () => provider.available(), check: () => checkProvider(provider) }
  }
}
