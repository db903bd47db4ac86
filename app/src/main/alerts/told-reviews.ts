import { latestEntry, reviewedSince } from '@tolvane/agents/reviewer/reviewed-since.ts'
import type { ReviewedThread } from '@tolvane/agents/reviewer/reviewer.ts'
import type { Db } from '@tolvane/core/db/store.ts'
import { SettingsRepo } from '@tolvane/core/repos/settings/settings.ts'

const TOLD_UNTIL_KEY = 'alerts.told-until'

/**
 * Up to which entry of the journal the user was told of what the Reviewer has judged. A process can end before it has told of
 * all. No time can say it: the machine's clock may be set back.
 */
export class ToldReviews {
  readonly #db: Db
  readonly #settings: SettingsRepo

  constructor(db: Db) {
    this.#db = db
    this.#settings = new SettingsRepo(db)
    const isKnown = /^\d+$/.test(this.#settings.raw(TOLD_UNTIL_KEY) ?? '')
    if (!isKnown) this.toldUntil(this.latest()) // what was judged before is no news
  }

  latest(): number {
    return latestEntry(this.#db)
  }

  /** With what an earlier process left untold. */
  withUntold(reviewed: readonly ReviewedThread[]): ReviewedThread[] {
    const known = new Set(reviewed.map(({ threadId }) => threadId))
    return [...reviewedSince(this.#db, Number(this.#settings.raw(TOLD_UNTIL_KEY)), known), ...reviewed]
  }

  toldUntil(entry: number): void {
    this.#settings.setRaw(TOLD_UNTIL_KEY, String(entry))
  }
}
