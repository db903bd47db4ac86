import { pixelsOf } from './image-pixels.ts'
import { allSpans, withSpans } from './rich-message-blocks.ts'
import type { RichMessageBody, RichMessageImage, RichMessageSpan } from './rich-message-types.ts'

/** A part of the mail itself that the mail's HTML can show. */
export interface InlineImage {
  readonly contentId: string
  readonly mimeType: string
  readonly data: Uint8Array
}

/** A larger one isn't shown, and a source needn't fetch it. */
export const MAX_IMAGE_BYTES = 2 * 1024 * 1024
/** What is beyond it in one mail isn't shown either. */
export const MAX_MESSAGE_IMAGE_BYTES = 6 * 1024 * 1024
/** Each takes four bytes of the window's memory, however small the file is. Two large photographs fit in. */
const MAX_MESSAGE_PIXELS = 100_000_000

/**
 * In letters, counted each time that an image is shown: a mail can name one a thousand times, and no store holds such a body.
 * Even the smallest takes as long to draw as a thousand letters.
 */
const MAX_SHOWN = 2 * MAX_MESSAGE_IMAGE_BYTES
const LEAST_SHOWN = 1000

/** The types of image that are shown, each by how it begins. */
const SIGNATURES: ReadonlyMap<string, (start: string) => boolean> = new Map([
  ['image/png', (start) => start.startsWith('\x89PNG\r\n\x1a\n')],
  ['image/jpeg', (start) => start.startsWith('\xff\xd8\xff')],
  ['image/gif', (start) => start.startsWith('GIF87a') || start.startsWith('GIF89a')],
  ['image/webp', (start) => start.startsWith('RIFF') && start.endsWith('WEBP')],
])

export const SAFE_IMAGE_MIME: ReadonlySet<string> = new Set(SIGNATURES.keys())

/** The same for a Content-ID header (`<Logo@Example>`) and for the address in the HTML (`cid:logo@example`). */
export function normaliseContentId(contentId: string): string {
  const bare = contentId.trim().replace(/^cid:/i, '').replace(/^</, '').replace(/>$/, '')
  return bare.trim().toLowerCase()
}

/** The inline parts that the body shows, each once. Only these need to be fetched. */
export function richMessageContentIds(body: RichMessageBody | null | undefined): string[] {
  const ids = new Set<string>()
  for (const span of allSpans(body?.blocks ?? [])) {
    if (span.kind === 'image' && span.contentId) ids.add(normaliseContentId(span.contentId))
  }
  return [...ids]
}

/** Puts the images' bytes into the body. An image that is missing or not acceptable reads as its alt text. */
export function resolveRichMessageImages(
  body: RichMessageBody | null | undefined,
  images: readonly InlineImage[],
): RichMessageBody | undefined {
  if (!body) return undefined
  const sources = acceptedSources(images)
  let shown = 0
  const resolved = (span: RichMessageSpan): RichMessageSpan[] => {
    if (span.kind !== 'image' || !span.contentId) return [span]
    const { contentId, ...image } = span
    const src = sources.get(normaliseContentId(contentId))
    const letters = Math.max(src?.length ?? 0, LEAST_SHOWN)
    if (!src || shown + letters > MAX_SHOWN) return wordsFor(span, span.href)
    shown += letters
    return [{ ...image, src }]
  }
  return { version: 1, blocks: withSpans(body.blocks, (spans) => spans.flatMap(resolved)) }
}

/** What is read in an image's place. `otherwise` stands for one without words. */
export function wordsFor({ alt, href }: RichMessageImage, otherwise = ''): RichMessageSpan[] {
  const text = alt.trim() || otherwise
  if (text === '') return []
  return [href ? { kind: 'link', text, href } : { kind: 'text', text }]
}

/** Data URLs by Content-ID. An image that does not fit leaves room for a smaller one after it. */
function acceptedSources(images: readonly InlineImage[]): Map<string, string> {
  const sources = new Map<string, string>()
  let total = 0
  let pixels = 0
  for (const { contentId, mimeType, data } of images) {
    const id = normaliseContentId(contentId)
    const type = mimeType.toLowerCase().split(';')[0].trim()
    if (id === '' || sources.has(id)) continue
    if (data.length > MAX_IMAGE_BYTES || total + data.length > MAX_MESSAGE_IMAGE_BYTES) continue
    if (!matchesImageBytes(type, data)) continue
    const drawn = pixelsOf(type, data)
    if (pixels + drawn > MAX_MESSAGE_PIXELS) continue
    total += data.length
    pixels += drawn
    sources.set(id, `data:${type};base64,${Buffer.from(data).toString('base64')}`)
  }
  return sources
}

/** The sender's word for the type isn't enough: the first bytes must agree. */
function matchesImageBytes(type: string, data: Uint8Array): boolean {
  return SIGNATURES.get(type)?.(Buffer.from(data.subarray(0, 12)).toString('latin1')) === true
}
