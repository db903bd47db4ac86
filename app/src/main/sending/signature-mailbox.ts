const MAILBOX_CHANGED = 'The connected mailbox changed. Your text is kept; check it, then Save again.'

/**
 * The user may have connected another mailbox while the screen still shows the signature of the one before. Refuses
 * unless the address that the window shows is the connected one.
 */
export function assertSignatureMailbox(expectedEmail: unknown, connectedEmail: string): void {
  if (typeof expectedEmail !== 'string' || expectedEmail.toLowerCase() !== connectedEmail.toLowerCase()) {
    throw new Error(MAILBOX_CHANGED)
  }
}
