const LINK = /https?:\/\/[^\s<>"']+/gi
const LONGEST_LABEL = 46

/** The web links in a text, each once, in the order in which they first appear. */
export function taskLinks(text: string): readonly string[] {
  const links = [...text.matchAll(LINK)].map(([run]) => withoutPunctuation(run))
  return [...new Set(links)].filter((link) => URL.canParse(link))
}

/** Where a link leads, in a few words. */
export function taskLinkLabel(link: string): string {
  const { hostname, pathname } = new URL(link)
  const label = hostname + pathname.replace(/\/$/, '')
  return label.length > LONGEST_LABEL ? `${label.slice(0, LONGEST_LABEL - 3)}…` : label
}

/** The end of a sentence, or of a remark in brackets, is not part of the link. */
function withoutPunctuation(run: string): string {
  let end = run.length
  while (').,;!?'.includes(run.charAt(end - 1))) end--
  return run.slice(0, end)
}
