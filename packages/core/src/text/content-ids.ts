import { normaliseContentId } from './rich-message-images.ts'

/** The parts of its own mail that a sender's HTML names, be it as a picture or as a background. */
export function contentIdsIn(html: string): Set<string> {
  return new Set([...html.matchAll(/cid:([^\s"'<>()&]+)/gi)].map(([, id]) => normaliseContentId(id)))
}
