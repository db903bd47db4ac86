import { firstPart } from './long-mail.ts'
import { normaliseContentId } from './rich-message-images.ts'

/** The parts of its own mail that a sender's HTML names where it is read, be it as a picture or as a background. */
export function contentIdsIn(html: string): Set<string> {
  const ids = new Set<string>()
  for (const [, id] of firstPart(html).html.matchAll(/cid:([^\s"'<>()&]+)/gi)) ids.add(id)
  return new Set(Array.from(ids, normaliseContentId))
}
