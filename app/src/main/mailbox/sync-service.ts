import { type Clock, systemClock } from '@tolvane/core/clock.ts'
import type { Db } from '@tolvane/core/db/store.ts'
import type { Journal } from '@tolvane/core/journal.ts'
import { NotSignedInError } from '@tolvane/core/mail-errors.ts'
import { ACCOUNT_SCOPE, type MailSource, type SyncContext, type SyncScope } from '@tolvane/core/mail-source.ts'
import { ComposeRepo } from '@tolvane/core/repos/compose/compose.ts'
import { AccountRepo, type AccountRow, type FolderRow } from '@tolvane/core/repos/mailbox/accounts.ts'
import { MailboxRepo } from '@tolvane/core/repos/mailbox/mailbox.ts'
import { providerLabel } from '#shared/text/mailbox-labels.ts'
import type { SyncReport, SyncState } from '#shared/views/connection.ts'
import { failureText, isSignInUnreachable } from './provider-failures.ts'
import { storePage } from './store-page.ts'

const SYNC_INTERVAL_MS = 120_000

export interface SyncServiceOptions {
  readonly db: Db
  readonly source: MailSource
  readonly journal: Journal
  /** Told about every pass that succeeded. */
  readonly onReport?: (report: SyncReport) => void
  readonly onError?: (failure: unknown) => void
  readonly intervalMs?: number
  readonly clock?: Clock
}

/** Keeps the mirror of the connected mailbox current. Another mailbox, or a new sign-in, takes a new service. */
export class SyncService {
  readonly #options: SyncServiceOptions
  readonly #accounts: AccountRepo
  readonly #clock: Clock
  readonly #intervalMs: number
  #cancelTick: (() => void) | null = null
  #running = false
  #progress: SyncState['progress']
  #lastSyncAt: string | undefined
  #lastError: string | undefined
  #requiresReconnect = false

  constructor(options: SyncServiceOptions) {
    this.#options = options
    this.#accounts = new AccountRepo(options.db)
    this.#clock = options.clock ?? systemClock
    this.#intervalMs = options.intervalMs ?? SYNC_INTERVAL_MS
  }

  get status(): SyncState {
    return {
      running: this.#running,
      progress: this.#progress,
      lastSyncAt: this.#lastSyncAt,
      lastError: this.#lastError,
      requiresReconnect: this.#requiresReconnect,
      intervalMs: this.#intervalMs,
    }
  }

  start(): void {
    if (!this.#cancelTick && !this.#requiresReconnect) this.#tick()
  }

  /** A pass under way runs to its end. */
  stop(): void {
    this.#cancelTick?.()
    this.#cancelTick = null
  }

  /** The grant is gone. Until the user signs in again, every pass would only fail the same way. */
  awaitSignIn(): void {
    this.stop()
    this.#requiresReconnect = true
    const provider = providerLabel(this.#options.source.provider)
    this.#lastError = `${provider} authorization needs to be renewed. Reconnect to resume automatic sync. Your downloaded mail stays on this device.`
  }

  /** Registers the mailbox's folders. May be repeated at any time: what the user chose to watch stays. */
  async discoverFolders(accountId: string): Promise<{ total: number; watched: number }> {
    const { db, source } = this.#options
    const folders = await source.listFolders()
    this.#accounts.upsertFolders(accountId, folders)

    const locations = (await source.listLocations?.()) ?? []
    const mailbox = new MailboxRepo(db)
    db.transaction(() => {
      // A parent may be listed after its children, and can be named only once it is stored.
      for (const location of locations) mailbox.upsertLocation({ ...location, accountId, parentRemoteId: undefined })
      for (const location of locations) mailbox.upsertLocation({ ...location, accountId })
    })()

    const watched = folders.filter((folder) => folder.watched).length
    if (watched === 0) {
      // No names: a folder's can tell as much as a subject.
      console.warn(
        `[sync] connected a mailbox with ${folders.length} folders but matched none worth watching. Nothing will sync until folders are picked in Connections. The full list is in Connections.`,
      )
    }
    return { total: folders.length, watched }
  }

  /**
   * Reads all that changed in the mailbox. Null when that failed, or when there is nothing to do. It doesn't wait for a
   * pass under way: a first one can take long, and two would overwrite each other's cursors.
   */
  async runOnce(): Promise<SyncReport | null> {
    if (this.#running || this.#requiresReconnect) return null
    this.#running = true
    try {
      const account = this.#accounts.primary()
      if (!account) return null
      const report = await this.#pass(account)
      this.#options.onReport?.(report)
      return report
    } catch (error) {
      this.#fail(error)
      return null
    } finally {
      this.#running = false
      this.#progress = undefined
    }
  }

  /** Sets the next tick first: a pass that finds the grant gone then stops it. */
  #tick(): void {
    this.#cancelTick = this.#clock.after(this.#intervalMs, () => this.#tick())
    void this.runOnce()
  }

  async #pass(account: AccountRow): Promise<SyncReport> {
    const { db, source, journal } = this.#options
    const startedAt = this.#clock.now().getTime()
    const folders = this.#accounts.watchedFolders(account.id)
    const scopes = source.cursorScope === 'account' ? [accountScope(account, folders)] : folders.map(folderScope)
    const resynced = new Set<string>()
    let upserted = 0
    let removed = 0
    if (scopes[0]) this.#progress = { upserted, folder: scopes[0].label }
    for await (const page of source.changes(scopes, this.#context(account))) {
      if (page.wasFullResync) resynced.add(page.label)
      const stored = await storePage(db, account.id, page)
      upserted += stored.upserted
      removed += stored.removed
      this.#progress = { upserted, folder: page.label }
    }
    this.#lastError = undefined
    new ComposeRepo(db).purgeHydratedSentAttachments()
    const endedAt = this.#clock.now()
    this.#lastSyncAt = endedAt.toISOString()

    const report: SyncReport = {
      folders: folders.length,
      upserted,
      removed,
      resynced: [...resynced],
      durationMs: endedAt.getTime() - startedAt,
    }
    if (upserted + removed > 0) recordPass(journal, account.id, report)
    return report
  }

  #context({ id, email }: AccountRow): SyncContext {
    const myAddresses = new Set(this.#accounts.all().map((account) => account.email.toLowerCase()))
    return { accountId: id, mailbox: email, myAddresses }
  }

  #fail(error: unknown): void {
    const failure = isSignInUnreachable(error) ? (error as Error).cause : error
    this.#lastError = failureText(failure)
    if (failure instanceof NotSignedInError) this.awaitSignIn()
    this.#options.onError?.(failure)
  }
}

function accountScope({ email, sync_cursor }: AccountRow, folders: readonly FolderRow[]): SyncScope {
  return { scope: ACCOUNT_SCOPE, label: email, cursor: sync_cursor || undefined, folders: folders.map(({ id }) => id) }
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

const counted = (count: number, noun: string) => `${count} ${noun}${count === 1 ? '' : 's'}`
