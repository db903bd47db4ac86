/** Where the store's key lies: sealed with the system's secret storage, or in a plain file of a development build. */
export type KeyCustody = 'keychain' | 'dev-insecure'

export interface StoreStatus {
  readonly schemaVersion: number
  readonly dbPath: string
  readonly keyCustody: KeyCustody
  /** Journal entries of today's local day. Screens read their lists again when `total` changes. */
  readonly actionsToday: { readonly total: number; readonly reversed: number }
  /** Journal entries ever written for changes in the mailbox itself. */
  readonly sideEffectCount: number
  readonly accountCount: number
  /** Counts messages of hidden threads too, unlike `mailCounts`. */
  readonly messageCount: number
  readonly threadCounts: { readonly tracked: number; readonly untracked: number }
  /** As many messages as the All mail list would show. */
  readonly mailCounts: { readonly all: number; readonly tracked: number; readonly untracked: number }
  /** Threads that wait for the Reviewer. */
  readonly unreviewed: number
}

/** The operating system by its own name, one we don't know included. */
export type Platform = 'darwin' | 'win32' | 'linux' | (string & Record<never, never>)

export interface AppInfo {
  readonly version: string
  readonly platform: Platform
  readonly runtimeVersion: string
  /** The exact source revision of a release build, 40 hexadecimal digits in lower case. */
  readonly revision: string | null
  readonly channel: 'public' | 'development'
  /** The day in UTC on which the release was built: "2026-03-29". */
  readonly builtAt: string | null
}

export type BackupOutcome =
  | { readonly status: 'cancelled' }
  | { readonly status: 'created'; readonly fileName: string }
  /** The backup is staged, and the application is about to restart into it. */
  | { readonly status: 'restarting'; readonly fileName: string }
