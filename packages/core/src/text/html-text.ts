import { richBodyToText } from './rich-body-text.ts'
import { hiddenMessageBody, type RichMessageBody, richMessageBody } from './rich-message.ts'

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

export function htmlToText(html: string): string {
  return readHtml(html).text
}
