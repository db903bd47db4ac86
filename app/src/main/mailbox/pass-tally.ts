import type { SyncPage } from '@tolvane/core/mail-source.ts'
import type { SyncReport } from '#shared/views/connection.ts'
import type { StoredMail } from './store-page.ts'

/** What one pass of the sync has brought so far. */
export class PassTally {
  /** By their ids: a provider may list a message twice. */
  readonly #upserted = new Set<string>()
  readonly #resynced = new Set<string>()
  #removed = 0
  /** Messages that the agents have not read. */
  news = 0

  get upserted(): number {
    return this.#upserted.size
  }

  add(stored: StoredMail, page?: SyncPage): void {
    for (const id of stored.upsertedIds) this.#upserted.add(id)
    if (page?.wasFullResync) this.#resynced.add(page.label)
    this.#removed += stored.removed
    this.news += stored.news
  }

  report(folders: number, durationMs: number): SyncReport {
    return { folders, upserted: this.upserted, removed: this.#removed, resynced: [...this.#resynced], durationMs }
  }
}
