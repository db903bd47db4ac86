import type { Clock } from '@tolvane/core/clock.ts'
import type { Db } from '@tolvane/core/db/store.ts'
import { isUnanswered } from '@tolvane/core/file-requests.ts'
import type { MailSource } from '@tolvane/core/mail-source.ts'
import { AccountRepo } from '@tolvane/core/repos/mailbox/accounts.ts'
import { isDefinitiveFailure, statusOf } from './provider-failures.ts'

/** Two passes begin within it. */
const CURRENT_MS = 4 * 60_000
/** A pass that took longer has slept in the middle, after it had read the user's answers. */
const LONGEST_PASS_MS = 20 * 60_000
/** After so many passes in a row that the provider has refused, nobody waits for what it refuses. */
const MOST_REFUSALS = 2
/** The same where a later pass may well get further: a line breaks in the middle, or the user's own mail is being listed. */
const MOST_BROKEN_PASSES = 15

export interface OwnAnswersOptions {
  readonly db: Db
  readonly source: MailSource
  readonly clock: Pick<Clock, 'now'>
}

/**
 * Whether the mirror has what the user has answered elsewhere, as far as the provider gives it. Without these answers the
 * agents would ask for what is long done.
 */
export class OwnAnswers {
  readonly #options: OwnAnswersOptions
  /** By the clock on the wall, which goes on while the machine sleeps. */
  #currentUntil = 0
  #hasAnswered = false
  #refusalsInRow = 0
  #isGivenUp = false

  constructor(options: OwnAnswersOptions) {
    this.#options = options
  }

  /** A pass has just read them. */
  get areCurrent(): boolean {
    return this.#now() < this.#currentUntil
  }

  /** The machine has slept since a pass read them. The next one is about to begin. */
  get areOutdated(): boolean {
    return this.#currentUntil > 0 && !this.areCurrent
  }

  /** They are being listed, for the first time or anew, which can take many passes. */
  get areToCome(): boolean {
    const { db, source } = this.#options
    const accounts = new AccountRepo(db)
    const account = db.open ? accounts.primary() : null // the application may have quit meanwhile
    if (!account || this.#isGivenUp) return false
    if (source.cursorScope === 'account') return source.isListing(account.sync_cursor || undefined)
    return accounts
      .watchedFolders(account.id)
      .some(({ well_known, delta_link }) => well_known === 'sentitems' && source.isListing(delta_link || undefined))
  }

  /** The provider has given a part of what the pass asks for. */
  pageRead(): void {
    this.#hasAnswered = true
  }

  /** `isAllRead`: the pass has left nothing to the next one. */
  passEnded(startedAt: Date, isAllRead: boolean): void {
    this.#hasAnswered = false
    this.#refusalsInRow = 0
    this.#isGivenUp = false
    const hasSlept = this.#now() - startedAt.getTime() > LONGEST_PASS_MS
    const readAt = hasSlept ? startedAt.getTime() : this.#now()
    this.#currentUntil = isAllRead || !this.areToCome ? readAt + CURRENT_MS : 0
  }

  /**
   * Without a line nobody knows what the user answers meanwhile. But what is refused for good must not be waited for, nor what
   * breaks off at the same place each time.
   */
  passFailed(error: unknown): void {
    const isCutOff = isUnanswered(error) && !(statusOf(error) > 0)
    const isPatient = isCutOff || (this.areToCome && !isDefinitiveFailure(error))
    this.#refusalsInRow = isCutOff && !this.#hasAnswered ? 0 : this.#refusalsInRow + 1
    this.#hasAnswered = false
    this.#isGivenUp = this.#refusalsInRow >= (isPatient ? MOST_BROKEN_PASSES : MOST_REFUSALS)
    this.#currentUntil = this.#isGivenUp ? this.#now() + CURRENT_MS : 0
  }

  #now(): number {
    return this.#options.clock.now().getTime()
  }
}
