import { richBodyToText } from './rich-body-text.ts'
import { hiddenMessageBody, richMessageBody } from './rich-message.ts'
import { type InlineImage, resolveRichMessageImages, richMessageContentIds } from './rich-message-images.ts'
import type { RichMessageBody } from './rich-message-types.ts'

export interface HtmlContent {
  readonly text: string
  /** Absent when the HTML shows nothing. */
  readonly rich?: RichMessageBody
}

/**
 * A sender's HTML for the reader, and as text for all else. The text is made from what the reader shows: else a stranger could
 * speak to the agents behind the user's back. A mail that hides all it says is still better read than blank, by both.
 */
export function readHtml(html: string): HtmlContent {
  const rich = richMessageBody(html)
  return { text: richBodyToText(rich ?? hiddenMessageBody(html)), rich }
}

/** The same with the images that came with the mail. In place of a missing one everybody reads what it is called. */
export function withImages(content: HtmlContent, images: readonly InlineImage[]): HtmlContent {
  if (richMessageContentIds(content.rich).length === 0) return content
  const rich = resolveRichMessageImages(content.rich, images)
  return rich?.blocks.length ? { text: richBodyToText(rich), rich } : { text: '' }
}

export function htmlToText(html: string): string {
  return readHtml(html).text
}
