/** Reading, sending, and changes that can be undone. Nothing can be deleted for good with it. */
const GMAIL_MODIFY_SCOPE = 'https://www.googleapis.com/auth/gmail.modify'
const FULL_ACCESS_SCOPE = 'https://mail.google.com/'

/** What a sign-in asks for. */
export const GMAIL_SCOPES = [GMAIL_MODIFY_SCOPE]

/** Also for sending: the mail leaves as a draft of its conversation, which a grant to send alone can't make. */
export function gmailScopesCanModify(scopes: readonly string[]): boolean {
  return scopes.some((scope) => scope === FULL_ACCESS_SCOPE || scope === GMAIL_MODIFY_SCOPE)
}

/** A token answer may leave the scopes out when it grants just what was asked for. */
export function effectiveGmailScopes(granted: string | undefined): string[] {
  const scopes = scopesFromString(granted)
  return scopes.length > 0 ? scopes : GMAIL_SCOPES
}

export function scopesFromString(scopes: string | undefined): string[] {
  return (scopes ?? '').split(/\s+/).filter((scope) => scope !== '')
}
