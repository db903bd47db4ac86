/** The letters from U+00C0 to U+00FF, in order. Only here does the case of a name make a difference. */
const LETTERS = new Map(
  (
    'Agrave Aacute Acirc Atilde Auml Aring AElig Ccedil Egrave Eacute Ecirc Euml Igrave Iacute Icirc Iuml ' +
    'ETH Ntilde Ograve Oacute Ocirc Otilde Ouml times Oslash Ugrave Uacute Ucirc Uuml Yacute THORN szlig ' +
    'agrave aacute acirc atilde auml aring aelig ccedil egrave eacute ecirc euml igrave iacute icirc iuml ' +
    'eth ntilde ograve oacute ocirc otilde ouml divide oslash ugrave uacute ucirc uuml yacute thorn yuml'
  )
    .split(' ')
    .map((name, index) => [name, String.fromCharCode(0xc0 + index)]),
)

/** Spaces of any width become plain ones, and marks without width vanish. */
const SYMBOLS = new Map(
  Object.entries({
    amp: '&',
    lt: '<',
    gt: '>',
    quot: '"',
    apos: "'",
    nbsp: ' ',
    ensp: ' ',
    emsp: ' ',
    thinsp: ' ',
    shy: '',
    zwnj: '',
    ndash: '–',
    mdash: '—',
    hellip: '…',
    bull: '•',
    middot: '·',
    lsquo: '‘',
    rsquo: '’',
    ldquo: '“',
    rdquo: '”',
    sbquo: '‚',
    bdquo: '„',
    laquo: '«',
    raquo: '»',
    copy: '©',
    reg: '®',
    trade: '™',
    deg: '°',
    sect: '§',
    para: '¶',
    dagger: '†',
    permil: '‰',
    euro: '€',
    pound: '£',
    yen: '¥',
    cent: '¢',
    plusmn: '±',
    frac12: '½',
    frac14: '¼',
    frac34: '¾',
    larr: '←',
    rarr: '→',
    uarr: '↑',
    darr: '↓',
    harr: '↔',
  }),
)

/** Decodes the body of one reference, what stands between "&" and ";". A name outside the tables stays as written. */
export function decodeEntity(reference: string, body: string): string {
  if (!body.startsWith('#')) return LETTERS.get(body) ?? SYMBOLS.get(body.toLowerCase()) ?? reference
  const isHexadecimal = body[1].toLowerCase() === 'x'
  const code = isHexadecimal ? Number.parseInt(body.slice(2), 16) : Number(body.slice(1))
  const isCharacter = code >= 32 && code <= 0x10ffff && !(code >= 0xd800 && code <= 0xdfff)
  return isCharacter ? String.fromCodePoint(code) : ' '
}
