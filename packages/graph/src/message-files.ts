import type { AttachmentInput } from '@tolvane/core/attachment-input.ts'
import type { MessageAttachment } from '@tolvane/core/mail-source.ts'
import type { GraphClient } from './graph-client.ts'
import { GraphError } from './graph-error.ts'
import type { GraphAttachment } from './graph-records.ts'
import { messagePath, wholeList } from './graph-requests.ts'

/** A content id belongs to files alone, so it is asked for by the name of their type. */
const SELECT = 'id,name,contentType,size,isInline,microsoft.graph.fileAttachment/contentId'

export function listFiles(client: GraphClient, messageId: string): Promise<GraphAttachment[]> {
  return wholeList(client, `${messagePath(messageId)}/attachments?$select=${SELECT}`)
}

/** The bytes of a file or of an attached mail. Null for what has none, such as a link to a file in the cloud. */
export async function fileContent(client: GraphClient, messageId: string, id: string): Promise<Uint8Array | null> {
  try {
    return await client.getBytes(`${messagePath(messageId)}/attachments/${encodeURIComponent(id)}/$value`)
  } catch (error) {
    if (error instanceof GraphError && error.status === 405) return null
    throw error
  }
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

/** An attached mail is named by its subject, and has no type of its own. */
const isMail = (file: GraphAttachment) => file['@odata.type'] === '#microsoft.graph.itemAttachment'

function filenameOf(file: GraphAttachment): string {
  const name = file.name || 'attachment'
  return isMail(file) && !/\.eml$/i.test(name) ? `${name}.eml` : name
}

function typeOf(file: GraphAttachment): string | undefined {
  return isMail(file) ? 'message/rfc822' : (file.contentType ?? undefined)
}
