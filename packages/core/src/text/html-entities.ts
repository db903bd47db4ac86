import { decodeHTMLStrict } from 'entities'

/** Spaces of any width become plain ones, and marks without width vanish. */
const SPACES = new Map([
  ...['nbsp', 'ensp', 'emsp', 'thinsp'].map((name) => [name, ' '] as const),
  ...['shy', 'zwnj'].map((name) => [name, ''] as const),
])

/** Decodes a whole reference, of which `body` stands between "&" and ";". A name that HTML doesn't know stays as written. */
export function decodeEntity(reference: string, body: string): string {
  if (!body.startsWith('#')) return SPACES.get(body.toLowerCase()) ?? named(reference)
  const isHexadecimal = body[1].toLowerCase() === 'x'
  const code = isHexadecimal ? Number.parseInt(body.slice(2), 16) : Number(body.slice(1))
  const isCharacter = code >= 32 && code <= 0x10ffff && !(code >= 0xd800 && code <= 0xdfff)
  return isCharacter ? decodeHTMLStrict(reference) : ' ' // old senders number quotes and dashes as Windows does
}

/** Senders also write signs in capitals, which HTML has in small letters only. Of a letter that would change the case. */
function named(reference: string): string {
  const character = decodeHTMLStrict(reference)
  if (character !== reference) return character
  const small = reference.toLowerCase()
  const sign = decodeHTMLStrict(small)
  return sign === small || /\p{L}/u.test(sign) ? reference : sign
}
