import { type GmailClient, messagePath } from './gmail-client.ts'
import { GmailError } from './gmail-error.ts'
import type { GmailPart, GmailPartBody } from './gmail-records.ts'
import { decode, partsOf } from './message-parts.ts'

/** A part's lasting name within its message. Gmail gives the root an empty one. */
export function partName({ partId }: GmailPart): string {
  return partId || 'root'
}

/** Null when Gmail has no bytes for the part. */
export async function partContent(client: GmailClient, messageId: string, part: GmailPart): Promise<Buffer | null> {
  const { data, attachmentId } = part.body ?? {}
  if (data !== undefined) return decode(data)
  if (!attachmentId) return null
  try {
    return await attachmentContent(client, messageId, attachmentId)
  } catch (error) {
    if (!(error instanceof GmailError && error.status === 400)) throw error
  }
  // The id was good for a while only. The message tells the next one.
  const fresh = await partNamed(client, messageId, partName(part))
  return fresh?.body?.attachmentId ? attachmentContent(client, messageId, fresh.body.attachmentId) : null
}

/** The content of the part of that name. Reads the message again, since no other way to its parts lasts. */
export async function contentNamed(client: GmailClient, messageId: string, name: string): Promise<Buffer | null> {
  const part = await partNamed(client, messageId, name)
  // The store may know a file by an id of Gmail's, which can still be good.
  return part ? partContent(client, messageId, part) : attachmentContent(client, messageId, name)
}

async function partNamed(client: GmailClient, messageId: string, name: string): Promise<GmailPart | undefined> {
  const message = await client.getMessage(messageId)
  return partsOf(message?.payload ?? {}).find((part) => partName(part) === name)
}

async function attachmentContent(client: GmailClient, messageId: string, attachmentId: string): Promise<Buffer | null> {
  const path = `${messagePath(messageId)}/attachments/${encodeURIComponent(attachmentId)}`
  const content = await client.getIfThere<GmailPartBody>(path, { fields: 'data,size' })
  return content?.data === undefined ? null : decode(content.data)
}
