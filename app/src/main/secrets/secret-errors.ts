/**
 * Defines the two failures of secret keeping: the system offers no secret storage, or a store key
 * exists but does not open. Each class builds its whole message itself, as paragraphs with a blank
 * line between them, so whoever throws it passes no text, and whoever catches it can tell the two
 * apart by class.
 */
export class KeychainUnavailableError extends Error {
  override readonly name = 'KeychainUnavailableError'

  constructor() {
    super(
      [
        'The OS keychain is unavailable, so the local mail store cannot be encrypted.',
        'On Linux and WSL this means no secret-service provider (gnome-keyring, kwallet) is running. macOS and Windows have one built in, so this should not happen there.',
        'For development, run TOLVANE_DEV_INSECURE_KEY=1 npm start instead. That keeps the database encrypted and only stores the key in a plaintext file beside it. Do not use it with a real mailbox.',
      ].join('\n\n'),
    )
  }
}

/**
 * Keeps the failed unsealing as its cause, and the path both in the message and as a field, so a
 * handler need not parse text to find the file.
 */
export class SealedKeyUnreadableError extends Error {
  override readonly name = 'SealedKeyUnreadableError'
  readonly path: string

  constructor(path: string, cause: unknown) {
    super(
      [
        `The store key at ${path} exists but could not be unsealed.`,
        'On macOS and Linux the keychain seals for an identity that comes from the application’s name, so a key sealed under another name does not open, and neither does the database it protects. This app was formerly called Harlune and is now called TolvaneMail. Its data was copied, not moved, for exactly this reason: the previous directory is still intact beside this one.',
        'Either set APP_NAME back to "Harlune" to reach the old data, or delete this file and the database beside it to start a fresh mirror — the mail itself is safe, it lives in your mailbox. Classifications, tasks, drafts and memory would not survive.',
      ].join('\n\n'),
      { cause },
    )
    this.path = path
  }
}
