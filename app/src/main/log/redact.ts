/**
 * Takes credentials and mail addresses out of a text that goes to the log file, which people attach to reports. They
 * come in with the messages of providers, tools and HTTP answers. Every pattern is bounded or anchored, since such a
 * message can be as long as a stranger wants.
 */
export function redact(text: string): string {
  return hideNamedSecrets(
    text.replace(/([?&](?:code|token|key|secret)=)[^&\s]+/gi, '$1[redacted]').replace(BEARER, 'Bearer [redacted]'),
  ).replace(MAIL_ADDRESS, '[email redacted]')
}

const BEARER = /\bBearer\s+[\w.~+/=-]+/gi
const MAIL_ADDRESS = /[\p{L}\p{M}\p{N}._%+-]{1,64}@[\p{L}\p{M}\p{N}.-]{1,255}\.[\p{L}\p{M}]{2,}/gu

/** A credential's name and what stands between it and the value, in JSON, in JSON within JSON, in headers, in prose. */
const NAMED_SECRET =
  /(?:(cookie|authorization)|(?:access|refresh|id)[_-]?token|client[_-]?secret|api[_-]?key)(\\*["'])?\s*[:=]\s*/gi

function hideNamedSecrets(text: string): string {
  const shown: string[] = []
  let end = 0
  for (const match of text.matchAll(NAMED_SECRET)) {
    if (match.index < end) continue // it stands in a value that is hidden already
    const [nameAndColon, takesLine, quoteAfterName] = match
    const start = match.index + nameAndColon.length
    // Cookies and authorizations hold blanks and semicolons; only as a quoted pair do they end before the line does.
    const quotedEnd = takesLine && !quoteAfterName ? null : endOfQuoted(text, start)
    const valueEnd = quotedEnd ?? indexOfMatch(text, takesLine ? /[\r\n]/g : /[\s,;}\]]/g, start)
    if (valueEnd === start) continue
    shown.push(text.slice(end, start), quotedEnd && quoteAfterName ? '"[redacted]"' : '[redacted]')
    end = valueEnd
  }
  return shown.join('') + text.slice(end)
}

/**
 * Behind the closing quote of the value that opens here, or the text's end when it was cut off. Null: no quote opens.
 * Within a text that was itself made JSON, quotes carry backslashes: those of the value's own quotes tell how many.
 */
function endOfQuoted(text: string, start: number): number | null {
  const quoteAt = indexOfMatch(text, /[^\\]/g, start)
  const quote = text[quoteAt]
  if (quote !== '"' && quote !== "'") return null
  const depth = quoteAt - start
  for (let at = text.indexOf(quote, quoteAt + 1); at !== -1; at = text.indexOf(quote, at + 1)) {
    let backslashes = 0
    while (text[at - backslashes - 1] === '\\') backslashes++
    const isTextAround = backslashes < depth // the value was cut off there
    if (isTextAround || ((backslashes - depth) / (depth + 1)) % 2 === 0) return at + 1
  }
  return text.length
}

/** The first match from there on, or the text's end. */
function indexOfMatch(text: string, pattern: RegExp, start: number): number {
  pattern.lastIndex = start
  return pattern.exec(text)?.index ?? text.length
}
