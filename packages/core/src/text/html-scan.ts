/*
 * Replacing in HTML that a stranger wrote. A plain pattern for "a tag and all up to its closing tag" reads the rest of
 * the text again for every opening tag that is never closed: 400 KB of them stop the process for half a minute. These
 * functions give what such patterns give, and read the text once.
 */

/** An element as the text shows it. Its inside is `html.slice(tagEnd, closing)`; tags nested in it are not matched up. */
export interface FoundElement {
  /** In lower case. */
  readonly name: string
  readonly start: number
  /** Where the tag's name ends and its attributes begin. */
  readonly nameEnd: number
  readonly tagEnd: number
  /** The nearest closing tag of the same name: its start and end. */
  readonly closing: number
  readonly end: number
}

/** Replaces elements of these names from the opening to the closing tag. Where `replace` gives null, it is no match. */
export function replaceElements(
  html: string,
  names: readonly string[],
  replace: (element: FoundElement) => string | null,
): string {
  const openings = new RegExp(`<(${names.join('|')})\\b`, 'gi')
  const tagEnds = searchAhead(html, />/)
  const closings = new Map(names.map((name) => [name, searchAhead(html, new RegExp(`</${name}\\s*>`, 'i'))]))
  const parts: string[] = []
  let done = 0
  for (let opening = openings.exec(html); opening; opening = openings.exec(html)) {
    const tag = tagEnds(openings.lastIndex)
    if (!tag) break
    const name = opening[1].toLowerCase()
    const closing = closings.get(name)?.(tag.end)
    if (!closing) continue
    const replacement = replace({
      name,
      start: opening.index,
      nameEnd: openings.lastIndex,
      tagEnd: tag.end,
      closing: closing.start,
      end: closing.end,
    })
    if (replacement === null) continue
    parts.push(html.slice(done, opening.index), replacement)
    done = closing.end
    openings.lastIndex = done
  }
  return parts.join('') + html.slice(done)
}

/** Replaces tags. The pattern begins with "<" and takes all up to the next ">". */
export function replaceTags(html: string, tag: RegExp, replacement: string): string {
  // Behind the last ">" no tag can end. Before it every tag does, so the pattern never searches in vain.
  const end = html.lastIndexOf('>') + 1
  return html.slice(0, end).replace(tag, replacement) + html.slice(end)
}

export interface Match {
  readonly start: number
  readonly end: number
}

/** Finds the next match from a position on. Asked for growing positions only, it remembers what it has found. */
export function searchAhead(text: string, pattern: RegExp): (from: number) => Match | null {
  const search = new RegExp(pattern, `${pattern.flags}g`)
  let next: Match | null | undefined
  return (from) => {
    if (next === undefined || (next && next.start < from)) {
      search.lastIndex = from
      const found = search.exec(text)
      next = found && { start: found.index, end: search.lastIndex }
    }
    return next
  }
}
