import { randomUUID } from 'node:crypto'
import type { Db } from '../../db/store.ts'
import type { FolderInfo, MailProvider } from '../../mail-source.ts'

export interface AccountRow {
  readonly id: string
  readonly provider: MailProvider
  /** As signed in: addresses are compared letter by letter. */
  readonly email: string
  readonly display_name: string | null
  readonly home_account_id: string | null
  readonly kind: 'primary' | 'shared'
  readonly connected_at: string
  readonly disabled_at: string | null
  readonly sync_cursor: string | null
}

export interface FolderRow {
  readonly id: string
  readonly account_id: string
  readonly display_name: string
  readonly well_known: string | null
  readonly watched: number
  readonly delta_link: string | null
  readonly synced_at: string | null
}

/** What a sign-in tells about the mailbox. */
export interface SignIn {
  readonly email: string
  readonly displayName?: string
  readonly homeAccountId?: string
  readonly provider?: MailProvider
  readonly kind?: 'primary' | 'shared'
}

/** For queries on `thread`. What came from a mailbox that was connected before stays, but nobody works on it. */
export const IN_CONNECTED_MAILBOX = 'thread.account_id NOT IN (SELECT id FROM account WHERE disabled_at IS NOT NULL)'

/**
 * The connected mailbox, those connected before it, and how far each has been read. A retired mailbox keeps its row
 * and its mail, so that signing in to it again goes on where it stopped.
 */
export class AccountRepo {
  readonly #db: Db

  constructor(db: Db) {
    this.#db = db
  }

  /** Revives the account of this address, or makes one. What the sign-in doesn't tell stays as it was. */
  connect(signIn: SignIn): AccountRow {
    this.#followToNewAddress(signIn)
    const before = this.byEmail(signIn.email)
    if (before && signIn.provider && signIn.provider !== before.provider) this.#leaveProvider(before.id)
    const connect = this.#db.prepare<unknown[], AccountRow>(`
      INSERT INTO account (id, email, provider, display_name, home_account_id, kind, connected_at)
      VALUES (@id, @email, coalesce(@provider, 'microsoft'), @displayName, @homeAccountId, @kind, @now)
      ON CONFLICT (email) DO UPDATE
         SET provider = coalesce(@provider, provider),
             display_name = coalesce(@displayName, display_name),
             home_account_id = coalesce(@homeAccountId, home_account_id),
             disabled_at = NULL
      RETURNING *
    `)
    return connect.get({
      id: randomUUID(),
      email: signIn.email,
      provider: signIn.provider ?? null,
      displayName: signIn.displayName ?? null,
      homeAccountId: signIn.homeAccountId ?? null,
      kind: signIn.kind ?? 'primary',
      now: new Date().toISOString(),
    }) as AccountRow // an upsert always returns its row
  }

  /** A Microsoft user may sign in under another name than before: after a marriage, say, or with a capital letter. */
  #followToNewAddress({ email, homeAccountId }: SignIn): void {
    const follow = this.#db.prepare(`
      UPDATE account SET email = @email
       WHERE id = (SELECT id FROM account
                    WHERE provider = 'microsoft' AND home_account_id = @homeAccountId
                    ORDER BY disabled_at IS NULL DESC, disabled_at DESC, rowid
                    LIMIT 1)
         AND NOT EXISTS (SELECT 1 FROM account WHERE email = @email)
    `)
    if (homeAccountId) follow.run({ email, homeAccountId })
  }

  /** The address has moved to another provider, who has none of these folders. If it ever moves back, all is read anew. */
  #leaveProvider(accountId: string): void {
    this.#db
      .prepare('UPDATE folder SET watched = 0, well_known = NULL, delta_link = NULL WHERE account_id = ?')
      .run(accountId)
    this.#db.prepare('UPDATE account SET sync_cursor = NULL WHERE id = ?').run(accountId)
  }

  byId(accountId: string): AccountRow | null {
    return this.#db.prepare<[string], AccountRow>('SELECT * FROM account WHERE id = ?').get(accountId) ?? null
  }

  byEmail(email: string): AccountRow | null {
    return this.#db.prepare<[string], AccountRow>('SELECT * FROM account WHERE email = ?').get(email) ?? null
  }

  /** The mailbox that everything works on, or null before the first sign-in. */
  primary(): AccountRow | null {
    const primary = this.#db.prepare<[], AccountRow>(`
      SELECT * FROM account
       WHERE disabled_at IS NULL
       ORDER BY kind = 'primary' DESC, connected_at, rowid
       LIMIT 1
    `)
    return primary.get() ?? null
  }

  disableAllExcept(accountId: string): void {
    this.#db
      .prepare('UPDATE account SET disabled_at = ? WHERE id <> ? AND disabled_at IS NULL')
      .run(new Date().toISOString(), accountId)
  }

  /** The live accounts, the oldest connection first. */
  all(): AccountRow[] {
    return this.#db
      .prepare<[], AccountRow>('SELECT * FROM account WHERE disabled_at IS NULL ORDER BY connected_at, rowid')
      .all()
  }

  /**
   * May be repeated at any time: what the user chose to watch and how far a folder was read stay as they are. But nobody
   * has chosen for a folder whose role comes to light only now. Gmail gives its folders the same ids in every mailbox, so
   * there they go over to the one that was found last.
   */
  upsertFolders(accountId: string, folders: readonly FolderInfo[]): void {
    const upsert = this.#db.prepare(`
      INSERT INTO folder (id, account_id, display_name, well_known, watched)
      VALUES (?, ?, ?, ?, ?)
      ON CONFLICT (id) DO UPDATE
         SET display_name = excluded.display_name, well_known = coalesce(excluded.well_known, well_known),
             watched = iif(account_id = excluded.account_id AND (well_known IS NOT NULL OR excluded.well_known IS NULL),
                           watched, excluded.watched),
             account_id = excluded.account_id
    `)
    this.#db.transaction(() => {
      for (const { id, displayName, wellKnown, watched } of folders) {
        upsert.run(id, accountId, displayName, wellKnown ?? null, watched ? 1 : 0)
      }
    })()
  }

  watchedFolders(accountId: string): FolderRow[] {
    return this.folders(accountId).filter((folder) => folder.watched === 1)
  }

  folders(accountId: string): FolderRow[] {
    return this.#db
      .prepare<[string], FolderRow>('SELECT * FROM folder WHERE account_id = ? ORDER BY display_name, id')
      .all(accountId)
  }

  setWatched(folderId: string, watched: boolean): void {
    this.#db.prepare('UPDATE folder SET watched = ? WHERE id = ?').run(watched ? 1 : 0, folderId)
  }

  /**
   * How far a folder has been read. Call it last in the transaction that stores the mail it stands for: a cursor that
   * outlived its mail would skip that mail for good.
   */
  saveDeltaLink(folderId: string, deltaLink: string): void {
    this.#db
      .prepare('UPDATE folder SET delta_link = ?, synced_at = ? WHERE id = ?')
      .run(deltaLink, new Date().toISOString(), folderId)
  }

  /** As `saveDeltaLink`, for a mailbox that is read as a whole. */
  saveSyncCursor(accountId: string, cursor: string): void {
    this.#db.prepare('UPDATE account SET sync_cursor = ? WHERE id = ?').run(cursor, accountId)
  }

  /** The next pass reads the folder from its start. */
  clearDeltaLink(folderId: string): void {
    this.#db.prepare('UPDATE folder SET delta_link = NULL WHERE id = ?').run(folderId)
  }
}
