import type { MailAddress } from '@tolvane/core/mail-source.ts'
import type { GmailClient } from './gmail-client.ts'
import { GmailError } from './gmail-error.ts'

/** An address that the user can send from, as Gmail's settings have it. */
interface SendAs {
  readonly sendAsEmail: string
  readonly displayName?: string
  /** In HTML. */
  readonly signature?: string
  readonly isPrimary?: boolean
}

/** The user's signature as Gmail keeps it: HTML from outside, for reading and never for showing. */
export async function primarySignatureHtml(client: GmailClient): Promise<string> {
  return (await sendingAddresses(client)).find(({ isPrimary }) => isPrimary)?.signature ?? ''
}

/** Gmail puts no name to an address that stands in the mail without one. */
export async function withSenderName(client: GmailClient, from: MailAddress): Promise<MailAddress> {
  if (from.name) return from
  const addresses = await sendingAddresses(client).catch((error: unknown) => {
    if (error instanceof GmailError) return [] // a mail without the name is better than none
    throw error
  })
  const own = addresses.find(({ sendAsEmail }) => sendAsEmail.toLowerCase() === from.address?.toLowerCase())
  return { ...from, name: own?.displayName }
}

async function sendingAddresses(client: GmailClient): Promise<readonly SendAs[]> {
  return (await client.get<{ sendAs?: SendAs[] }>('/settings/sendAs'))?.sendAs ?? []
}
