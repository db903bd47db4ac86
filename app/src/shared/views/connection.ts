import type { MailboxCapabilitiesView } from './mailbox.ts'
import type { IsoTime } from './values.ts'

export type MailProvider = 'microsoft' | 'google'

export interface ConnectionStatus {
  /** False where the system has no secret storage: a sign-in could not be kept. */
  readonly canSignIn: boolean
  readonly canSend: boolean
  readonly capabilities: MailboxCapabilitiesView
  /** The keys of the `.env` file that a Microsoft mailbox still needs. */
  readonly missingConfig: readonly string[]
  readonly missingGoogleConfig: readonly string[]
  /** Absent, like `account`, while no mailbox is connected. */
  readonly provider?: MailProvider
  readonly envPath: string
  readonly account?: { readonly email: string; readonly name?: string }
  readonly folders: readonly ConnectedFolder[]
  readonly sync: SyncState
}

export interface ConnectedFolder {
  readonly id: string
  readonly displayName: string
  readonly wellKnown?: string
  readonly watched: boolean
  readonly syncedAt?: IsoTime
  /** The next pass reads only what has changed. */
  readonly hasDeltaToken: boolean
}

export interface SyncState {
  readonly running: boolean
  /** Only while a pass runs. */
  readonly progress?: { readonly upserted: number; readonly folder: string }
  /** The last pass that succeeded. */
  readonly lastSyncAt?: IsoTime
  /** Why the last pass failed; gone with the next success. */
  readonly lastError?: string
  /** Passes are paused until the user signs in again. */
  readonly requiresReconnect: boolean
  /** 0 while there is no sync loop. */
  readonly intervalMs: number
}

export interface SyncReport {
  readonly folders: number
  readonly upserted: number
  readonly removed: number
  /** What had to be read anew as a whole: a folder's name, or the account's address. */
  readonly resynced: readonly string[]
  readonly durationMs: number
}
