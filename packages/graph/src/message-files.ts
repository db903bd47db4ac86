import type { AttachmentInput } from '@tolvane/core/attachment-input.ts'
import type { MessageAttachment } from '@tolvane/core/mail-source.ts'
import type { GraphClient } from './graph-client.ts'
import { OtherPageError } from './graph-error.ts'
import type { GraphAttachment } from './graph-records.ts'
import { messagePath, wholeList } from './graph-requests.ts'

/** A content id belongs to files alone, so it is asked for by the name of their type. */
const SELECT = 'id,name,contentType,size,isInline,microsoft.graph.fileAttachment/contentId'

export function listFiles(client: GraphClient, messageId: string): Promise<GraphAttachment[]> {
  const get: GraphClient['get'] = (link) => client.getOnce(link)
  return wholeList({ get }, `${messagePath(messageId)}/attachments?$select=${SELECT}`)
}

export async function fileNamed(client: GraphClient, messageId: string, id: string): Promise<GraphAttachment> {
  const file = await client.get<GraphAttachment>(`${filePath(messageId, id)}?$select=${SELECT}`)
  if (!file) throw new Error('Outlook did not return that attachment.')
  return file
}

/**
 * The bytes of a file or of an attached mail. Null for a link to a file in the cloud, which has none. `isAwaited`: somebody
 * wants this file, not only its mail.
 */
export async function fileContent(
  client: GraphClient,
  messageId: string,
  file: GraphAttachment,
  isAwaited: boolean,
): Promise<Uint8Array | null> {
  if (isLink(file)) return null
  const answer = await client.getBlob(`${filePath(messageId, file.id)}/$value`, isAwaited)
  if (isOtherPage(answer, file)) throw new OtherPageError()
  return new Uint8Array(await answer.arrayBuffer())
}

/** Outlook counts what it notes about a file as well, so the size that it lists is never quite that of the bytes. */
const MOST_NOTES_BYTES = 10_000

function isOtherPage({ type, size }: Blob, file: GraphAttachment): boolean {
  if (type.startsWith('text/html') && !isHtml(file)) return true
  return !isMail(file) && size < ((file.size ?? 0) - MOST_NOTES_BYTES) / 2
}

function isHtml({ contentType, name }: GraphAttachment): boolean {
  return /html/i.test(contentType ?? '') || /\.x?html?$/i.test(name ?? '')
}

function filePath(messageId: string, id: string): string {
  return `${messagePath(messageId)}/attachments/${encodeURIComponent(id)}`
}

export function messageAttachment(file: GraphAttachment): MessageAttachment {
  return {
    id: file.id,
    filename: filenameOf(file),
    mimeType: typeOf(file),
    sizeBytes: file.size ?? undefined,
    isInline: file.isInline === true,
  }
}

export function attachmentInput(file: GraphAttachment, load: AttachmentInput['load']): AttachmentInput {
  return { filename: filenameOf(file), mimeType: typeOf(file), size: file.size ?? undefined, load }
}

/** Microsoft may deliver a mail before it has checked its files, and puts this in their place for some minutes. */
export const isBeingChecked = ({ name }: GraphAttachment) =>
  /^(ATP|Safe Attachments) Scan In Progress/i.test(name ?? '')

/** To a file in the cloud. */
export const isLink = (file: GraphAttachment) => file['@odata.type'] === '#microsoft.graph.referenceAttachment'

/** An attached mail is named by its subject, and has no type of its own. */
const isMail = (file: GraphAttachment) => file['@odata.type'] === '#microsoft.graph.itemAttachment'

function filenameOf(file: GraphAttachment): string {
  const name = file.name || 'attachment'
  return isMail(file) && !/\.eml$/i.test(name) ? `${name}.eml` : name
}

function typeOf(file: GraphAttachment): string | undefined {
  return isMail(file) ? 'message/rfc822' : (file.contentType ?? undefined)
}
