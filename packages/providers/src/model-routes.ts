/*
 * Resolves a stage to a route target, and a target to the adapter that serves it. The constructor
 * settles both tables; after that `for` goes through `routing` to `get`, and `connect` and
 * `report` use the same lookup. Callers of one registry therefore share one adapter per route,
 * with whatever state it holds.
 */
import { ApiAdapter } from './api-adapter.ts'
import { CliAdapter } from './cli-adapter.ts'
import { CLAUDE_SPEC, CODEX_SPEC } from './cli-spec.ts'
import type { AvailabilityReport, ProviderAdapter, Stage } from './provider.ts'
import { DEFAULT_ROUTING, ROUTE_TARGETS, type RouteTarget, type Routing } from './routing.ts'

export interface RegistryOptions {
  /** Laid over the default, stage by stage. */
  readonly routing?: Partial<Routing>
  /** Used in place of the registry's own. */
  readonly adapters?: Readonly<Partial<Record<RouteTarget, ProviderAdapter>>>
  readonly apiKey?: string
  readonly apiModel?: string
}

export interface RouteReport extends AvailabilityReport, Pick<ProviderAdapter, 'id' | 'kind' | 'model'> {
  readonly target: RouteTarget
}

/** The model routes, built once for the whole process, and which of them serves each stage. */
export class ProviderRegistry {
  readonly routing: Routing
  readonly #adapters: ReadonlyMap<RouteTarget, ProviderAdapter>

  constructor({ routing, adapters = {}, apiKey, apiModel }: RegistryOptions = {}) {
    // A stage that is present but `undefined` still overwrites its default, and `for` would then
    // throw.
    this.routing = { ...DEFAULT_ROUTING, ...routing }
    // An adapter passed in keeps the registry's own from being built, and `apiKey` and `apiModel`
    // then go unused for the `api` route.
    this.#adapters = new Map<RouteTarget, ProviderAdapter>([
      ['api', adapters.api ?? new ApiAdapter({ apiKey, model: apiModel })],
      ['codex-cli', adapters['codex-cli'] ?? new CliAdapter('codex-cli', CODEX_SPEC)],
      ['claude-cli', adapters['claude-cli'] ?? new CliAdapter('claude-cli', CLAUDE_SPEC)],
    ])
  }

  for(stage: Stage): ProviderAdapter {
    return this.get(this.routing[stage])
  }

  get(target: RouteTarget): ProviderAdapter {
    const adapter = this.#adapters.get(target)
    if (!adapter) throw new Error(`No adapter registered for route target "${target}".`)
    return adapter
  }

  /** Signs the user in interactively. Done only when the route has been seen to work. */
  async connect(target: RouteTarget, options?: { readonly startsAgain: boolean }): Promise<void> {
    const adapter = this.get(target)
    // Decided by class, not by target: a substitute for a command-line route is refused too unless
    // it is a `CliAdapter`.
    if (!(adapter instanceof CliAdapter)) throw new Error(`The ${target} route does not have an interactive sign-in.`)
    await adapter.connect(options)
  }

  targets(): readonly RouteTarget[] {
    return ROUTE_TARGETS
  }

  /**
   * Asks all routes at once; the rows keep the order of `ROUTE_TARGETS`. If one `available()`
   * rejects, the whole report does.
   */
  report(): Promise<RouteReport[]> {
    const row = async (target: RouteTarget): Promise<RouteReport> => {
      const adapter = this.get(target)
      const { id, kind, model } = adapter
      return { target, id, kind, model, ...(await adapter.available()) }
    }
    return Promise.all(ROUTE_TARGETS.map(row))
  }
}
