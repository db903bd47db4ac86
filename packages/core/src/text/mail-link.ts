/**
 * The address that a `mailto:` link writes to, in parentheses, for behind its words. Empty where they say it themselves, and
 * for other links.
 */
export function addressBehind(words: string, href: string): string {
  const address = addressOf(href)
  const isSaid = words.toLowerCase().includes(address.toLowerCase())
  return isSaid || !address.includes('@') ? '' : ` (${address})`
}

function addressOf(href: string): string {
  const written = /^\s*mailto:([^?]*)/i.exec(href)?.[1] ?? ''
  try {
    return decodeURIComponent(written).trim()
  } catch {
    return written.trim() // a "%" that stands for itself
  }
}
