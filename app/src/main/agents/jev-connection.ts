import { counters } from '@tolvane/agents/jev/hybrid-decision.ts'
import { JevReviewerInference } from '@tolvane/agents/jev/jev-reviewer.ts'
import { JevSorterInference } from '@tolvane/agents/jev/jev-sorter.ts'
import { ProviderReviewerInference } from '@tolvane/agents/reviewer/reviewer-inference.ts'
import { ProviderSorterInference } from '@tolvane/agents/sorter/sorter-inference.ts'
import type { SettingsRepo } from '@tolvane/core/repos/settings/settings.ts'
import type { SecretStore } from '@tolvane/core/secret-store.ts'
import { takingTurns } from '@tolvane/core/taking-turns.ts'
import { JEV_MODEL, JevClient } from '@tolvane/providers/jev-client.ts'
import type { ProviderRegistry } from '@tolvane/providers/model-routes.ts'
import type { AvailabilityReport, ProviderAdapter, Stage } from '@tolvane/providers/provider.ts'
import type { JevStage, JevStatus } from '#shared/jev.ts'
import type { ProviderCheckView } from '#shared/views/model-routes.ts'

export interface JevConnectionOptions {
  readonly settings: SettingsRepo
  /** Where the user's key is kept. */
  readonly credentials: SecretStore
  readonly providers: ProviderRegistry
  readonly fetch?: typeof fetch
}

const MIN_KEY_CHARS = 8
const MAX_KEY_CHARS = 4096

/**
 * The Jev classification service as this process uses it: the user's key, which no window ever gets, the stages that it
 * assists, and what came of that. Where it isn't sure, Codex takes over, whatever route the stage has otherwise.
 */
export class JevConnection {
  /** Settles once the stored key has been read, also when that failed. */
  readonly ready: Promise<void>
  readonly #options: JevConnectionOptions
  readonly #client: JevClient
  readonly #counters = { review: counters(), sort: counters() }
  readonly #inTurn = takingTurns()
  #key: string | null = null
  #storageError = false

  constructor(options: JevConnectionOptions) {
    this.#options = options
    this.#client = new JevClient({ key: () => this.#key, fetch: options.fetch })
    this.ready = this.#readKey()
  }

  /** Without a key too, as after a restored backup: Codex then decides everything. */
  enabled(stage: Stage): boolean {
    return isJevStage(stage) && this.#options.settings.raw(settingOf(stage)) === 'true'
  }

  /** Undefined: the service doesn't assist the stage. */
  reviewer(): JevReviewerInference | undefined {
    if (!this.enabled('review')) return undefined
    return new JevReviewerInference(this.#client, new ProviderReviewerInference(this.codex), this.#counters.review)
  }

  sorter(): JevSorterInference | undefined {
    if (!this.enabled('sort')) return undefined
    return new JevSorterInference(this.#client, new ProviderSorterInference(this.codex), this.#counters.sort)
  }

  get codex(): ProviderAdapter {
    return this.#options.providers.get('codex-cli')
  }

  /** A healthy service gets through routine mail even while Codex is down. */
  async available(stage: Stage): Promise<AvailabilityReport> {
    await this.ready
    if (!this.enabled(stage)) return this.#options.providers.for(stage).available()
    const { configured, suspended, retryAt } = this.#client.health()
    return configured && !suspended && retryAt === null ? { available: true } : this.codex.available()
  }

  async status(): Promise<JevStatus> {
    await this.ready
    return {
      ...this.#client.health(),
      hasAddress: this.#client.hasAddress,
      storageError: this.#storageError,
      review: this.enabled('review'),
      sort: this.enabled('sort'),
      model: JEV_MODEL,
      counters: { ...this.#client.counters },
      reviewer: { ...this.#counters.review },
      sorter: { ...this.#counters.sort },
    }
  }

  /** Asks about made-up text. It never fails. */
  async check(): Promise<ProviderCheckView> {
    await this.ready
    try {
      await this.#client.check()
      return { ok: true, message: 'Jev completed a synthetic decision. No email was sent.' }
    } catch {
      return {
        ok: false,
        message:
          'Jev could not complete the synthetic check. Check its key and connection. Codex fallback does not verify Jev.',
      }
    }
  }

  /** Sends nothing: whether the service takes the key shows with the next request. */
  async saveKey(submitted: unknown): Promise<JevStatus> {
    const key = usableKey(submitted)
    if (key === null) throw new Error('Enter a valid Jev API key.')
    return this.#change(async () => {
      await stored(this.#options.credentials.write(key), 'Could not save the Jev key in OS-protected storage.')
      this.#use(key)
    })
  }

  /** Turns both stages off. */
  removeKey(): Promise<JevStatus> {
    return this.#change(async () => {
      await stored(this.#options.credentials.clear(), 'Could not remove the stored Jev key.')
      this.#use(null)
      for (const stage of JEV_STAGES) this.#options.settings.setRaw(settingOf(stage), 'false')
    })
  }

  async setStage(stage: unknown, enabled: unknown): Promise<JevStatus> {
    if (!isJevStage(stage) || typeof enabled !== 'boolean') throw new Error('Invalid Jev stage setting.')
    return this.#change(async () => {
      if (enabled && this.#key === null) throw new Error('Save a Jev key before enabling classification.')
      this.#options.settings.setRaw(settingOf(stage), String(enabled))
    })
  }

  /** One after the other, so that of two quick changes the later one holds. */
  #change(change: () => Promise<void>): Promise<JevStatus> {
    return this.#inTurn(async () => {
      await this.ready
      await change()
      return this.status()
    })
  }

  async #readKey(): Promise<void> {
    try {
      this.#key = await this.#options.credentials.read()
    } catch {
      this.#storageError = true // the status tells of it
    }
  }

  #use(key: string | null): void {
    this.#key = key
    this.#storageError = false
    this.#client.reset()
  }
}

const JEV_STAGES: readonly JevStage[] = ['review', 'sort']

function isJevStage(value: unknown): value is JevStage {
  return (JEV_STAGES as readonly unknown[]).includes(value)
}

function settingOf(stage: JevStage): string {
  return `jev.${stage}`
}

function usableKey(submitted: unknown): string | null {
  if (typeof submitted !== 'string' || submitted.length > MAX_KEY_CHARS) return null
  const key = submitted.trim()
  return key.length >= MIN_KEY_CHARS && !/\s/.test(key) ? key : null
}

/** The storage's own error could hold the key. */
async function stored(change: Promise<void>, refusal: string): Promise<void> {
  try {
    await change
  } catch {
    throw new Error(refusal)
  }
}
