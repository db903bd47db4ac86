import { reviewedSince } from '@tolvane/agents/reviewer/reviewed-since.ts'
import type { ReviewedThread } from '@tolvane/agents/reviewer/reviewer.ts'
import type { Db } from '@tolvane/core/db/store.ts'
import { SettingsRepo } from '@tolvane/core/repos/settings/settings.ts'

const TOLD_UNTIL_KEY = 'alerts.told-until'

/** Up to when the user was told of what the Reviewer has judged. A process can end before it has told of all. */
export class ToldReviews {
  readonly #db: Db
  readonly #settings: SettingsRepo

  constructor(db: Db) {
    this.#db = db
    this.#settings = new SettingsRepo(db)
    if (this.#settings.raw(TOLD_UNTIL_KEY) === null) this.toldUntil(new Date()) // what was judged before is no news
  }

  /** With what an earlier process left untold. */
  withUntold(reviewed: readonly ReviewedThread[]): ReviewedThread[] {
    const known = new Set(reviewed.map(({ threadId }) => threadId))
    return [...reviewedSince(this.#db, this.#settings.raw(TOLD_UNTIL_KEY) ?? '', known), ...reviewed]
  }

  toldUntil(moment: Date): void {
    this.#settings.setRaw(TOLD_UNTIL_KEY, moment.toISOString())
  }
}
