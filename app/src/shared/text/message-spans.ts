/** A piece of a paragraph: text, stressed or not, or a link. */
export type MessageSpan =
  | { readonly text: string; readonly bold?: true }
  /** `href` is the whole address, `label` what is shown of it. */
  | { readonly href: string; readonly label: string }

/**
 * Words between asterisks, without white space just inside them. Some people write two for one. Beside a digit they
 * multiply, so what stands behind one is passed over.
 */
const EMPHASIS = /\d\*+|(\*\*?)([^\s*](?:[^*\n]*[^\s*])?)\1(?!\d)/g

/** A text with more is no letter. It is drawn as it was written, before its pieces keep the window busy for seconds. */
const MOST = 50_000

export function messageSpans(text: string): MessageSpan[] {
  const pieces: { readonly text: string; readonly bold?: true }[] = []
  let done = 0
  // Stress before links: an address would take in the asterisk behind it.
  for (const match of text.matchAll(EMPHASIS)) {
    if (match[2] === undefined) continue
    pieces.push({ text: text.slice(done, match.index) }, { text: match[2], bold: true })
    done = match.index + match[0].length
  }
  pieces.push({ text: text.slice(done) })
  const spans = pieces
    .filter((piece) => piece.text !== '')
    .flatMap((piece) => linkSpans(piece.text).map((span) => ('href' in span ? span : { ...piece, ...span })))
  return spans.length > 0 && spans.length <= MOST ? spans : [{ text }]
}

/** Up to white space, or to a mark that ends a phrase in a script whose sentences go on without a space. */
const ADDRESS = /https?:\/\/[^\s、。，．：；！？「」『』（）【】〈〉《》،؛؟]+/g

/** The text with its web addresses as links. Never empty, so that even an empty text can be drawn. */
export function linkSpans(text: string): MessageSpan[] {
  const spans: MessageSpan[] = []
  const addText = (from: number, to: number) => {
    if (from < to) spans.push({ text: text.slice(from, to) })
  }
  let done = 0
  for (const match of text.matchAll(ADDRESS)) {
    const address = withoutPunctuation(match[0])
    const start = match.index
    const end = start + address.length
    const isBracketed = text[start - 1] === '<' && text[end] === '>'
    addText(done, isBracketed ? start - 1 : start)
    spans.push({ href: address, label: shortenUrl(address) })
    done = start + match[0].length
    addText(isBracketed ? end + 1 : end, done)
  }
  addText(done, text.length)
  return spans.length > 0 ? spans : [{ text }]
}

/** What ends a sentence behind an address is not part of it, nor what closes a bracket that opened before it. */
function withoutPunctuation(address: string): string {
  let end = address.length
  let closedOutside = address.split(')').length - address.split('(').length
  while (`.,;:!?)]}>'"`.includes(address[end - 1])) {
    if (address[end - 1] === ')') {
      if (closedOutside <= 0) break
      closedOutside -= 1
    }
    end -= 1
  }
  return address.slice(0, end)
}

const LINK_LABEL_MAX = 48

/** Short enough to skim: the host and as much of the path as fits. */
function shortenUrl(address: string): string {
  if (address.length <= LINK_LABEL_MAX) return address
  const url = URL.parse(address)
  if (!url) return `${address.slice(0, LINK_LABEL_MAX - 1)}…`
  const room = LINK_LABEL_MAX - url.host.length - 1
  return room > 1 ? `${url.host}${url.pathname.slice(0, room)}…` : `${url.host}…`
}
