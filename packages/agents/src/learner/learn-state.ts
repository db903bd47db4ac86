import type { Db } from '@tolvane/core/db/store.ts'
import { SettingsRepo } from '@tolvane/core/repos/settings/settings.ts'
import { parseStored } from '@tolvane/core/stored-json.ts'

/** Where the reading of the user's sent mail stands. It is stored, so that a restart goes on and pays nothing twice. */
export interface LearnState {
  readonly phase: 'idle' | 'submitted' | 'processing' | 'ingesting' | 'done' | 'failed' | 'paused'
  /** One call after the other. Absent for a batch. */
  readonly mode?: 'sequential'
  readonly batchId?: string
  readonly requests?: number
  readonly submittedAt?: string
  readonly messagesRead?: number
  /** Only mail from before this time is read, so that what is sent meanwhile shifts nothing. It also names the run. */
  readonly before?: string
  readonly total?: number
  /** How many messages are behind it. */
  readonly cursor?: number
  readonly entriesFound?: number
  readonly succeeded?: number
  readonly errored?: number
  readonly processing?: number
  readonly costCents?: number | null
  readonly error?: string
}

export const STATE_KEY = 'learner.batch'

export const NO_SENT_MAIL =
  'No sent mail has synced yet. Make sure Sent Items is watched in Connections, then let a sync run.'

export class LearnStateStore {
  readonly #settings: SettingsRepo
  readonly #onSave?: (state: LearnState) => void

  constructor(db: Db, onSave?: (state: LearnState) => void) {
    this.#settings = new SettingsRepo(db)
    this.#onSave = onSave
  }

  read(): LearnState {
    const stored = parseStored(this.#settings.raw(STATE_KEY) ?? '') as LearnState | null
    return stored?.phase ? stored : { phase: 'idle' }
  }

  save(state: LearnState): LearnState {
    this.#settings.setRaw(STATE_KEY, JSON.stringify(state))
    this.#onSave?.(state)
    return state
  }
}
