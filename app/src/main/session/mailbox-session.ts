import type { Db } from '@tolvane/core/db/store.ts'
import { isUnanswered } from '@tolvane/core/file-requests.ts'
import type { Journal } from '@tolvane/core/journal.ts'
import type { MailSource } from '@tolvane/core/mail-source.ts'
import { AccountRepo } from '@tolvane/core/repos/mailbox/accounts.ts'
import { inBackground } from '@tolvane/core/request-gate.ts'
import type { MailProvider, SyncReport, SyncState } from '#shared/views/connection.ts'
import { MissingConfigError, missingGraphKeys, saveGoogleIds, saveGraphIds } from '../configuration/config.ts'
import { isGoogle, missingKeysFor, signOutOf } from '../mailbox/account-rules.ts'
import { MailboxOperationCoordinator } from '../mailbox/mailbox-operation-coordinator.ts'
import { SyncService } from '../mailbox/sync-service.ts'
import type { Outside } from '../outside.ts'
import type { Secrets } from '../secrets/secrets.ts'
import { buildSource, Roads } from './mail-source.ts'
import { signInToGoogle, signInToOutlook } from './sign-in.ts'
import { buildGmailAuth, buildGraphAuth, type SignInClients } from './sign-in-clients.ts'

export interface MailboxSessionOptions {
  readonly outside: Outside
  readonly secrets: Secrets
  readonly db: Db
  readonly journal: Journal
  /** Told when there is something for the agents to read, and the mirror is whole. */
  readonly onNews: () => void
}

/** What works with one grant. A sign-in puts another in its place. */
interface OpenMailbox {
  readonly clients: SignInClients
  readonly source: MailSource
  readonly sync: SyncService
}

/** Without the user's answers the agents would ask for what is long done, and learn from a part of the letters. */
export const OWN_MAIL_TO_COME = 'Your sent mail was still coming in. Try again when the sync has ended.'

const NO_SYNC: SyncState = { running: false, requiresReconnect: false, intervalMs: 0 }

/**
 * The one mailbox that the application works with: who is signed in, the way to the mail there, and what keeps the mirror
 * current. The user can put another mailbox in its place, or other client ids, at any time.
 */
export class MailboxSession {
  /** Changes in the mailbox itself. */
  readonly operations: MailboxOperationCoordinator
  readonly #options: MailboxSessionOptions
  readonly #accounts: AccountRepo
  readonly #roads: Roads
  /** For the next sign-in. */
  #clients: SignInClients
  #mailbox: OpenMailbox | null
  /** The mailbox that can be changed. It stays so: what the sync brings is complete. */
  #prepared: OpenMailbox | null = null
  #preparing: Promise<void> | null = null

  constructor(options: MailboxSessionOptions) {
    const { db, journal, outside } = options
    this.#options = options
    this.#accounts = new AccountRepo(db)
    this.#roads = new Roads(outside)
    this.#clients = this.#buildClients()
    this.#mailbox = this.#openMailbox()
    const isOnline = () => outside.desktop.isOnline()
    this.operations = new MailboxOperationCoordinator({ db, journal, source: () => this.source, isOnline })
  }

  /** Null while the mailbox's provider is not configured. Look it up at each use, and once within one piece of work. */
  get source(): MailSource | null {
    return this.#mailbox?.source ?? null
  }

  get syncState(): SyncState {
    if (this.#mailbox) return this.#mailbox.sync.status
    if (!this.#accounts.primary()) return NO_SYNC
    // The mailbox came with a backup, say, and this machine has no client ids yet.
    return { ...NO_SYNC, requiresReconnect: true, lastError: this.#missingConfig().message }
  }

  /** Whether the agents can judge by the mirror. */
  get isWhole(): boolean {
    return this.#mailbox?.sync.isWhole ?? true
  }

  /** The same, after a wait of mostly a second if the sync is just looking for news. */
  async becomesWhole(): Promise<boolean> {
    await this.#mailbox?.sync.minutesRead()
    return this.isWhole // another mailbox may have taken its place
  }

  /** Whether even who asks the agents had better wait. */
  get lacksOwnMail(): boolean {
    return this.#mailbox?.sync.lacksOwnMail ?? false
  }

  /** The agents have work, and begin with the end of the pass that makes the mirror whole. */
  callAgents(): void {
    this.#mailbox?.sync.tellOnceWhole()
  }

  /** The first pass begins at once. Without a mailbox it waits for the user to connect one. */
  start(): void {
    if (this.#accounts.primary()) this.#mailbox?.sync.start()
  }

  /** A pass under way runs to its end. */
  stop(): void {
    this.#mailbox?.sync.stop()
  }

  /** Gives null when no pass ran, or when it failed: `syncState` says why. */
  async syncNow(): Promise<SyncReport | null> {
    if (this.#mailbox) return this.#mailbox.sync.runOnce({ isAsked: true })
    throw this.#missingConfig()
  }

  saveGraphConfig(clientId: string, tenantId: string): void {
    const { outside, secrets } = this.#options
    saveGraphIds(outside.desktop, clientId, tenantId)
    if (this.#mailbox && isGoogle(this.#accounts.primary())) {
      this.#clients = { ...this.#clients, auth: buildGraphAuth(outside, secrets) } // the open mailbox has no part in this
    } else {
      this.#reopen()
      this.start()
    }
  }

  saveGoogleConfig(clientId: string, clientSecret: string): void {
    const { outside, secrets } = this.#options
    saveGoogleIds(outside.desktop, clientId, clientSecret)
    // An open mailbox goes on with the client that holds its grant.
    this.#clients = { ...this.#clients, google: buildGmailAuth(outside, secrets) }
    if (this.#mailbox || !isGoogle(this.#accounts.primary())) return
    this.#reopen()
    this.start()
  }

  /** Waits for the user's consent in the browser. Until that is given, nothing changes. */
  async connect(provider: MailProvider): Promise<{ readonly email: string; readonly folders: number }> {
    const signIn = provider === 'google' ? signInToGoogle : signInToOutlook
    const { id, email } = await signIn(this.#clients, this.#accounts, this.#options.outside.desktop)
    this.#accounts.disableAllExcept(id)
    const mailbox = this.#reopen()
    const discovery = await mailbox?.sync.discoverFolders(id).catch((failure: unknown) => ({ total: 0, failure }))
    if (this.#mailbox === mailbox) this.start() // the user may have connected yet another one meanwhile
    this.prepareWrites().catch((error) => console.error('[mailbox] post-consent write preparation failed:', error))
    // A bad moment passes, and the sync asks again. A refusal, as of an account without a mailbox, is the user's to hear.
    if (discovery && 'failure' in discovery && !isUnanswered(discovery.failure)) throw discovery.failure
    return { email, folders: discovery?.total ?? 0 }
  }

  /** Drops the grant. The mailbox stays, with all its mail here, until the user signs in again. */
  async disconnect(): Promise<void> {
    const account = this.#accounts.primary()
    if (!account) return
    const mailbox = this.#mailbox // the user may have connected another one by the end
    this.stop() // nothing may use the grant while it is dropped
    try {
      await signOutOf(account, mailbox?.clients ?? this.#clients)
    } catch (error) {
      this.start() // still signed in
      throw error
    }
    mailbox?.sync.awaitSignIn()
  }

  /** For the start: takes up what the last process did not finish. */
  async settle(): Promise<void> {
    await inBackground(() => this.operations.reconcileUnsettled())
    await this.prepareWrites()
  }

  /** Reads what has to be known of every conversation before the mailbox can be changed or mail be sent. */
  prepareWrites(): Promise<void> {
    this.#preparing ??= this.#prepareWrites().finally(() => {
      this.#preparing = null
    })
    return this.#preparing
  }

  async #prepareWrites(): Promise<void> {
    const mailbox = this.#mailbox
    const account = this.#accounts.primary()
    if (!mailbox || !account || !this.#options.outside.desktop.isOnline()) return
    const remaining = await inBackground(() => this.operations.prepareWrites(account.id))
    if (remaining === 0) this.#prepared = mailbox
    else console.log(`[mailbox] write preparation paused with ${remaining} conversations remaining`)
  }

  #missingConfig(): MissingConfigError {
    return new MissingConfigError(missingKeysFor(this.#accounts.primary()), this.#options.outside.desktop)
  }

  #buildClients(): SignInClients {
    const { outside, secrets } = this.#options
    return { auth: buildGraphAuth(outside, secrets), google: buildGmailAuth(outside, secrets) }
  }

  /** The loop before it is stopped for good. */
  #reopen(): OpenMailbox | null {
    this.stop()
    this.#clients = this.#buildClients()
    this.#mailbox = this.#openMailbox()
    return this.#mailbox
  }

  #openMailbox(): OpenMailbox | null {
    const { db, journal, outside } = this.#options
    const clients = this.#clients
    if (!clients.auth && !clients.google) {
      console.debug(
        `[config] No mailbox provider configured (${missingGraphKeys().join(', ')}). The app will start; First-run setup takes the ids.`,
      )
    }
    const account = this.#accounts.primary()
    const source = buildSource(account, clients, this.#roads.to(account))
    if (!source) return null
    const sync = new SyncService({
      db,
      source,
      journal,
      clock: outside.clock,
      onReport: (report) => this.#hear(report),
      onNews: this.#options.onNews,
      onError(error) {
        if (db.open) console.error('[sync] failed:', error) // else it was cut off by the end of the application
      },
    })
    return { clients, source, sync }
  }

  #hear({ upserted, removed, resynced, durationMs }: SyncReport): void {
    if (upserted + removed > 0) console.log(`[sync] ${upserted} upserted, ${removed} removed in ${durationMs}ms`)
    // No names: a folder's can tell as much as a subject.
    if (resynced.length > 0) console.warn(`[sync] full resync of ${resynced.length} folders`)
    // An application that was started offline could not prepare it before.
    if (this.#prepared !== this.#mailbox) {
      this.prepareWrites().catch((error) => console.error('[mailbox] write preparation failed:', error))
    }
  }
}
