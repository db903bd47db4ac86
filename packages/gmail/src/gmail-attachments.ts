import { attachmentContext } from '@tolvane/attachments/attachment-context.ts'
import { hasReader } from '@tolvane/attachments/file-types.ts'
import { oneLine } from '@tolvane/attachments/layout.ts'
import type { GmailMessage, GmailPart } from './gmail-records.ts'
import { partsOf } from './message-body.ts'

/** The text of a message's files. Null when it has none. */
export async function attachmentText(
  { payload = {} }: GmailMessage,
  load: (part: GmailPart) => Promise<Uint8Array | null>,
): Promise<string | null> {
  return attachmentContext(
    attachmentParts(payload).map((part) => ({
      filename: part.filename || 'attachment',
      mimeType: part.mimeType,
      size: part.body?.size,
      load: () => load(part),
    })),
  )
}

/** The named files. An inline one counts only when it can be read: a picture in the text is no attachment. */
export function attachmentParts(root: GmailPart): GmailPart[] {
  return [...partsOf(root)].filter((part) => {
    const filename = oneLine(part.filename ?? '')
    return filename !== '' && (!isInline(part) || hasReader(filename))
  })
}

export interface InlineImagePart {
  readonly part: GmailPart
  /** Without its angle brackets. */
  readonly contentId: string
  readonly mimeType: string
}

/** The images that the message's HTML can show. */
export function inlineImageParts(root: GmailPart): InlineImagePart[] {
  return [...partsOf(root)].flatMap((part) => {
    const contentId = headerOf(part, 'content-id').trim().replace(/^<|>$/g, '')
    const mimeType = (part.mimeType ?? '').toLowerCase().split(';')[0].trim()
    return contentId !== '' && mimeType.startsWith('image/') ? [{ part, contentId, mimeType }] : []
  })
}

function isInline(part: GmailPart): boolean {
  return headerOf(part, 'content-disposition').toLowerCase().includes('inline')
}

function headerOf(part: GmailPart, name: string): string {
  return part.headers?.find((header) => header.name.toLowerCase() === name)?.value ?? ''
}
