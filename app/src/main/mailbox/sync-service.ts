import { type Clock, systemClock } from '@tolvane/core/clock.ts'
import type { Db } from '@tolvane/core/db/store.ts'
import { failureText } from '@tolvane/core/failure-text.ts'
import type { Journal } from '@tolvane/core/journal.ts'
import { NotSignedInError } from '@tolvane/core/mail-errors.ts'
import { ACCOUNT_SCOPE, type MailSource, type SyncScope } from '@tolvane/core/mail-source.ts'
import { ComposeRepo } from '@tolvane/core/repos/compose/compose.ts'
import { MailMirror } from '@tolvane/core/repos/mail/mail-mirror.ts'
import { AccountRepo, type AccountRow, type FolderRow } from '@tolvane/core/repos/mailbox/accounts.ts'
import { MailboxRepo } from '@tolvane/core/repos/mailbox/mailbox.ts'
import { inBackground } from '@tolvane/core/request-gate.ts'
import { counted } from '@tolvane/core/text/counted.ts'
import { providerLabel } from '#shared/text/mailbox-labels.ts'
import type { SyncReport, SyncState } from '#shared/views/connection.ts'
import { Discovery } from './discovery.ts'
import { OwnAnswers } from './own-answers.ts'
import { PassTally } from './pass-tally.ts'
import { isSignInUnreachable } from './provider-failures.ts'
import { recheckDue } from './recheck-mail.ts'
import { storePage } from './store-page.ts'
import { syncContext } from './sync-context.ts'
import { syncFailure } from './sync-failure.ts'

const SYNC_INTERVAL_MS = 120_000
/** How old the list of folders may become. A folder in which mail turns up is found at once. */
const DISCOVERY_INTERVAL_MS = 15 * 60_000
/**
 * To list a folder can take hours. New mail and the agents have their turn between the passes, so a pass ends after this time
 * and the next one goes on. The agents can do without the archive, but of a part of the Inbox they would misjudge much.
 */
const LONGEST_LISTING_MS = 3 * 60_000
const LONGEST_INBOX_LISTING_MS = 10 * 60_000

export interface SyncServiceOptions {
  readonly db: Db
  readonly source: MailSource
  readonly journal: Journal
  /** Told about every pass that succeeded. */
  readonly onReport?: (report: SyncReport) => void
  /** Told when something has come in for the agents to read, with the end of the pass that makes the mirror whole. */
  readonly onNews?: () => void
  readonly onError?: (failure: unknown) => void
  readonly intervalMs?: number
  readonly clock?: Clock
}

/** Keeps the mirror of the connected mailbox current. Another mailbox, or a new sign-in, takes a new service. */
export class SyncService {
  readonly #options: SyncServiceOptions
  readonly #accounts: AccountRepo
  readonly #discovery: Discovery
  readonly #ownAnswers: OwnAnswers
  readonly #clock: Clock
  readonly #intervalMs: number
  /** When the folders were last listed. */
  #discoveredAt = Number.NEGATIVE_INFINITY
  #cancelTick: (() => void) | null = null
  #isStopped = false
  /** The pass under way. */
  #running: PromiseWithResolvers<void> | null = null
  #progress: SyncState['progress']
  #lastSyncAt: string | undefined
  #lastError: string | undefined
  #requiresReconnect = false
  #hasNews = false

  constructor(options: SyncServiceOptions) {
    this.#options = options
    this.#accounts = new AccountRepo(options.db)
    this.#discovery = new Discovery(options.db)
    this.#clock = options.clock ?? systemClock
    this.#intervalMs = options.intervalMs ?? SYNC_INTERVAL_MS
    this.#ownAnswers = new OwnAnswers({ ...options, clock: this.#clock })
  }

  get status(): SyncState {
    return {
      running: this.#running !== null,
      progress: this.#progress,
      lastSyncAt: this.#lastSyncAt,
      lastError: this.#lastError,
      requiresReconnect: this.#requiresReconnect,
      intervalMs: this.#intervalMs,
    }
  }

  /** Whether the agents can judge by the mirror. Without a grant it stays as it is, and they go on with what is there. */
  get isWhole(): boolean {
    const { areCurrent, areToCome } = this.#ownAnswers
    return !this.#running && (this.#requiresReconnect ? !areToCome : areCurrent)
  }

  /** Whether the user's own answers are on their way, so that even who asks the agents had better wait. */
  get lacksOwnMail(): boolean {
    const { areCurrent, areOutdated, areToCome } = this.#ownAnswers
    return !areCurrent && !this.#requiresReconnect && (this.#running !== null || areOutdated || areToCome)
  }

  /** Waits for a pass that has only the last minutes to read. It mostly takes a second. */
  async minutesRead(): Promise<void> {
    if (this.#ownAnswers.areCurrent) await this.#running?.promise
  }

  /** Something waits for the agents: `onNews` is told with the end of the pass that makes the mirror whole. */
  tellOnceWhole(): void {
    this.#hasNews = true
  }

  start(): void {
    this.#isStopped = false
    if (!this.#cancelTick && !this.#requiresReconnect) this.#tick()
  }

  /** A pass under way ends with the page that it is at, and the next one goes on from there. */
  stop(): void {
    this.#isStopped = true
    this.#cancelTick?.()
    this.#cancelTick = null
  }

  /** The grant is gone. Until the user signs in again, every pass would only fail the same way. */
  awaitSignIn(advice = ''): void {
    this.stop()
    this.#requiresReconnect = true
    const provider = providerLabel(this.#options.source.provider)
    this.#lastError =
      `${provider} authorization needs to be renewed. Reconnect to resume automatic sync. Your downloaded mail stays on this device. ${advice}`.trim()
  }

  /** Registers the mailbox's folders. Passes do so themselves, but somebody may not want to wait for one. */
  async discoverFolders(accountId: string): Promise<{ total: number; watched: number }> {
    const found = await this.#discovery.discover(this.#options.source, accountId)
    this.#discoveredAt = this.#clock.now().getTime()
    return found
  }

  /**
   * Reads all that changed in the mailbox. Null when that failed, or when there is nothing to do. It doesn't wait for a
   * pass under way: a first one can take long, and two would overwrite each other's cursors. Who asks for it looks for
   * something, which may be a new folder.
   */
  async runOnce({ isAsked = false } = {}): Promise<SyncReport | null> {
    if (this.#running || this.#requiresReconnect) return null
    this.#running = Promise.withResolvers()
    try {
      const account = this.#accounts.primary()
      if (!account) return null
      const report = await inBackground(() => this.#pass(account, isAsked))
      this.#options.onReport?.(report)
      return report
    } catch (error) {
      this.#ownAnswers.passFailed(error)
      this.#fail(error)
      return null
    } finally {
      this.#running.resolve()
      this.#running = null
      this.#progress = undefined
      if (this.#hasNews && this.isWhole) {
        this.#hasNews = false
        this.#options.onNews?.()
      }
    }
  }

  /** Sets the next tick first: a pass that finds the grant gone then stops it. */
  #tick(): void {
    this.#cancelTick = this.#clock.after(this.#intervalMs, () => this.#tick())
    void this.runOnce()
  }

  async #pass(account: AccountRow, isAsked: boolean): Promise<SyncReport> {
    const { db, journal } = this.#options
    const startedAt = this.#clock.now()
    await this.#renewFolders(account.id, isAsked ? 0 : DISCOVERY_INTERVAL_MS)
    const folders = this.#accounts.watchedFolders(account.id)
    const tally = new PassTally()
    let isAllRead = false
    try {
      isAllRead = await this.#read(account, folders, tally, startedAt)
    } finally {
      this.#hasNews ||= tally.news > 0
    }
    new ComposeRepo(db).purgeHydratedSentAttachments()
    const endedAt = this.#clock.now()
    if (!this.#isStopped) {
      this.#lastError = undefined
      this.#lastSyncAt = endedAt.toISOString()
    }
    this.#ownAnswers.passEnded(startedAt, isAllRead)
    const report = tally.report(folders.length, endedAt.getTime() - startedAt.getTime())
    if (report.upserted + report.removed > 0) recordPass(journal, account.id, report)
    return report
  }

  /** False when it ended before it had read everything. */
  async #read(account: AccountRow, folders: readonly FolderRow[], tally: PassTally, startedAt: Date): Promise<boolean> {
    const { db, source } = this.#options
    const scopes =
      source.cursorScope === 'account' ? [accountScope(account, folders)] : inOrder(folders).map(folderScope)
    const mirror = new MailMirror(db)
    const context = syncContext(db, account, (id) => mirror.holds(account.id, id))
    if (scopes[0]) this.#progress = { upserted: 0, folder: scopes[0].label }
    const refusals = new Map<string, Error>()
    for await (const page of source.changes(scopes, context)) {
      this.#ownAnswers.pageRead()
      await this.#discovery.knowPlacesOf(page.upserts, source, account.id)
      tally.add(await storePage(db, account.id, page), page)
      this.#progress = { upserted: tally.upserted, folder: page.label }
      if (page.refusal) refusals.set(page.scope, page.refusal)
      const goesOn = page.cursor !== undefined && source.isListing(page.cursor)
      const folder = folders.find(({ id }) => id === page.scope)
      const passedMs = this.#clock.now().getTime() - startedAt.getTime()
      if (this.#isStopped || (goesOn && passedMs >= longestListingMs(folder))) return false
    }
    const wholeFolders = folders.filter(({ id }) => !refusals.has(id))
    if (source.cursorScope === 'folder') this.#markWhole(account, wholeFolders, startedAt)
    for await (const stored of recheckDue(db, source, context, startedAt)) tally.add(stored)
    const [refusal] = refusals.values()
    if (refusal) throw refusal
    return true
  }

  /** Nobody needs to ask the provider for the lists of these folders. */
  #markWhole({ id: accountId }: AccountRow, folders: readonly FolderRow[], readAt: Date): void {
    const mailbox = new MailboxRepo(this.#options.db)
    for (const { id, remoteId } of mailbox.locations(accountId)) {
      if (folders.some((folder) => folder.id === remoteId)) {
        mailbox.saveWholeList(accountId, { locationId: id, search: '' }, readAt)
      }
    }
  }

  /** Without any folder the pass would find nothing to do, and call that a success. */
  async #renewFolders(accountId: string, oldestMs: number): Promise<void> {
    if (this.#clock.now().getTime() - this.#discoveredAt < oldestMs) return
    try {
      await this.discoverFolders(accountId)
    } catch (error) {
      if (error instanceof NotSignedInError || this.#accounts.folders(accountId).length === 0) throw error
      console.warn('[sync] the folders could not be listed, and are as they were:', failureText(error))
    }
  }

  #fail(error: unknown): void {
    const failure = isSignInUnreachable(error) ? (error as Error).cause : error
    this.#lastError = syncFailure(error, this.#options.source.provider)
    if (failure instanceof NotSignedInError) this.awaitSignIn(failure.advice)
    this.#options.onError?.(failure)
  }
}

function accountScope({ email, sync_cursor }: AccountRow, folders: readonly FolderRow[]): SyncScope {
  return { scope: ACCOUNT_SCOPE, label: email, cursor: sync_cursor || undefined, folders: folders.map(({ id }) => id) }
}

/**
 * By their copy under Sent the user's own mails are known when they also come back from a list. An archive can have more mail
 * than all the others, and nobody waits for it.
 */
function inOrder(folders: readonly FolderRow[]): FolderRow[] {
  const urgency = ({ well_known }: FolderRow) => ['inbox', 'sentitems'].indexOf(well_known ?? '')
  return folders.toSorted((one, other) => urgency(other) - urgency(one))
}

/** The user's own mail is never cut off. Gmail lists that and the Inbox as one. */
function longestListingMs(folder: FolderRow | undefined): number {
  if (!folder || folder.well_known === 'sentitems') return Number.POSITIVE_INFINITY
  return folder.well_known === 'inbox' ? LONGEST_INBOX_LISTING_MS : LONGEST_LISTING_MS
}

function folderScope({ id, display_name, delta_link }: FolderRow): SyncScope {
  return { scope: id, label: display_name, cursor: delta_link || undefined }
}

/** A quiet pass is not recorded: there is one every two minutes. */
function recordPass(journal: Journal, accountId: string, { folders, ...report }: SyncReport): void {
  const pulled = `Pulled ${counted(report.upserted, 'message')} from ${counted(folders, 'folder')}, stored locally`
  journal.record({
    agent: 'system',
    type: 'sync',
    targetKind: 'message',
    targetId: accountId,
    summary: report.removed > 0 ? `${pulled} · ${report.removed} removed` : pulled,
    payload: report,
    reversible: false,
  })
}
