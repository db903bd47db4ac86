/** Reading, sending, and changes that can be undone. Nothing can be deleted for good with it. */
export const GMAIL_MODIFY_SCOPE = 'https://www.googleapis.com/auth/gmail.modify'
const GMAIL_SEND_SCOPE = 'https://www.googleapis.com/auth/gmail.send'
const GMAIL_COMPOSE_SCOPE = 'https://www.googleapis.com/auth/gmail.compose'
const FULL_ACCESS_SCOPE = 'https://mail.google.com/'

/** What a sign-in asks for. */
export const GMAIL_SCOPES = [GMAIL_MODIFY_SCOPE]

const MODIFY_AUTHORIZATIONS = [FULL_ACCESS_SCOPE, GMAIL_MODIFY_SCOPE]
const SEND_AUTHORIZATIONS = [...MODIFY_AUTHORIZATIONS, GMAIL_COMPOSE_SCOPE, GMAIL_SEND_SCOPE]

export function gmailScopesCanSend(scopes: readonly string[]): boolean {
  return scopes.some((scope) => SEND_AUTHORIZATIONS.includes(scope))
}

export function gmailScopesCanModify(scopes: readonly string[]): boolean {
  return scopes.some((scope) => MODIFY_AUTHORIZATIONS.includes(scope))
}

/** A token answer may leave the scopes out when it grants just what was asked for. */
export function effectiveGmailScopes(granted: string | undefined): string[] {
  const scopes = scopesFromString(granted)
  return scopes.length > 0 ? scopes : GMAIL_SCOPES
}

export function scopesFromString(scopes: string | undefined): string[] {
  return (scopes ?? '').split(/\s+/).filter((scope) => scope !== '')
}
