import type { MailProvider } from '../views/connection.ts'

/** A mailbox stored without a provider is an Outlook one. */
export function providerLabel(provider?: MailProvider | null): string {
  return provider === 'google' ? 'Gmail' : 'Outlook'
}

/** Where the user registers the client id for that kind of mailbox. */
export function providerConsole(provider?: MailProvider | null): string {
  return provider === 'google' ? 'Google Cloud project' : 'Entra app registration'
}

const OUTLOOK_HOSTS = ['outlook.office.com', 'outlook.office365.com', 'outlook.live.com']
const GMAIL_HOST = 'mail.google.com'

/** For a link to a message's page at the provider. What counts is where the link leads, not the connected mailbox. */
export function mailboxLinkLabel(webLink: string): string {
  const host = URL.parse(webLink)?.host ?? ''
  if (OUTLOOK_HOSTS.includes(host)) return 'Open in Outlook'
  return host === GMAIL_HOST ? 'Open in Gmail' : 'Open in your mailbox'
}
