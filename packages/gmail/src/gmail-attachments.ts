import { attachmentContext } from '@tolvane/attachments/attachment-context.ts'
import { hasReader } from '@tolvane/attachments/file-types.ts'
import { oneLine } from '@tolvane/attachments/layout.ts'
import { contentIdsIn } from '@tolvane/core/text/content-ids.ts'
import {
  MAX_IMAGE_BYTES,
  MAX_MESSAGE_IMAGE_BYTES,
  normaliseContentId,
  SAFE_IMAGE_MIME,
} from '@tolvane/core/text/rich-message-images.ts'
import type { GmailMessage, GmailPart } from './gmail-records.ts'
import { decode, hasBytes, isText, ownParts, partsOf } from './message-parts.ts'

/** The text of a message's files. Null when it has none. */
export async function attachmentText(
  { payload = {} }: GmailMessage,
  load: (part: GmailPart) => Promise<Uint8Array | null>,
): Promise<string | null> {
  return attachmentContext(
    attachmentParts(payload).map((part) => ({
      filename: filenameOf(part),
      mimeType: part.mimeType,
      size: part.body?.size,
      load: () => load(part),
    })),
  )
}

/** The files. An inline picture that the text shows is none; phones also send pictures inline that no text shows. */
export function attachmentParts(root: GmailPart): GmailPart[] {
  const besideText = filesBesideText(root)
  const shown = shownPictures(root)
  return possibleFiles(root).filter((part) => {
    if (isLargePicture(part)) return true
    const filename = oneLine(part.filename ?? '')
    if (shown.has(part)) return filename !== '' && !isInline(part)
    return besideText.has(part) || (filename !== '' && (!isInline(part) || isPicture(part) || hasReader(filename)))
  })
}

/** Pictures in the text count as well. */
export function hasFiles(root: GmailPart): boolean {
  return possibleFiles(root).some(({ filename }) => !!filename) || attachmentParts(root).length > 0
}

/** An attached mail mostly has no name, and goes by its subject. */
export function filenameOf(part: GmailPart): string {
  if (part.filename?.trim()) return part.filename
  if (part.mimeType !== 'message/rfc822') return 'attachment'
  return `${headerOf(part.parts?.[0] ?? {}, 'subject').trim() || 'attachment'}.eml`
}

/** Without signatures and what a bounce brings along, such as a picture, and the files of the mail that it returns. */
function possibleFiles(root: GmailPart): GmailPart[] {
  const parts = partsOf(root, (part) => (isBounce(part) ? [] : (part.parts ?? [])))
  return [...parts].filter((part) => !isSignature(part))
}

/** What lies beside the text, and pictures wherever they lie, with or without a name. */
function filesBesideText(root: GmailPart): Set<GmailPart> {
  const own = [...partsOf(root, ownParts)]
  const beside = own.filter(({ mimeType }) => mimeType === 'multipart/mixed').flatMap(({ parts = [] }) => parts)
  return new Set([...beside, ...own.filter(isPicture)].filter((part) => hasBytes(part) && !isText(part)))
}

/** The pictures that some HTML names, as far as it can show them. One that is yet to be fetched may name them all. */
function shownPictures(root: GmailPart): Set<GmailPart> {
  const pictures = inlineImageParts(root)
  if (pictures.length === 0) return new Set()
  const pages = [...partsOf(root)].filter((part) => part.mimeType === 'text/html' && isText(part))
  const isWhole = pages.every(({ body }) => body?.data)
  const namedIds = new Set(pages.flatMap(({ body }) => [...contentIdsIn(decode(body?.data ?? '').toString())]))
  const shown = pictures.filter(({ contentId }) => !isWhole || namedIds.has(normaliseContentId(contentId)))
  let room = MAX_MESSAGE_IMAGE_BYTES
  const fitting = shown.filter(({ part: { body }, mimeType }) => {
    const size = body?.size ?? 0
    if (!SAFE_IMAGE_MIME.has(mimeType) || size > Math.min(room, MAX_IMAGE_BYTES)) return false
    room -= size
    return true
  })
  return new Set(fitting.map(({ part }) => part))
}

/** The text doesn't show it. */
function isLargePicture(part: GmailPart): boolean {
  return isPicture(part) && (part.body?.size ?? 0) > MAX_IMAGE_BYTES
}

function isPicture({ mimeType = '' }: GmailPart): boolean {
  return /^image\//i.test(mimeType)
}

function isBounce({ parts = [] }: GmailPart): boolean {
  return parts.some(({ mimeType }) => mimeType === 'message/delivery-status')
}

function isSignature({ mimeType = '' }: GmailPart): boolean {
  return /^application\/(pgp|(x-)?pkcs7)-signature$/i.test(mimeType)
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

/** `name` in small letters. Empty when the part has no such header. */
export function headerOf(part: GmailPart, name: string): string {
  return part.headers?.find((header) => header.name.toLowerCase() === name)?.value ?? ''
}
