import type { AddressView } from '../views/values.ts'

/**
 * The text of a recipient field and the recipients that it stands for. Reading refuses nothing: what can't be told apart
 * stays whole, so that no recipient hides behind another and gets lost.
 */

/** An entry without an address has a name. */
export interface RecipientEntry {
  readonly name?: string
  readonly address: string
}

interface Recipient extends RecipientEntry {
  /** The stretch of the field that it was read from. */
  readonly typed: string
}

interface RawPiece {
  readonly text: string
  /** What ended it. */
  readonly sep: ',' | ';' | '\n' | '\r' | 'end'
}

// The store refuses to send to what fails this rule, and has its own copy of it: the two must agree.
const ADDRESS = /^[^\s@<>(),;:"]+@[^\s@<>(),;:"][^\s@<>(),;:".]*\.[^\s@<>(),;:"]+$/

/** A pasted address can bring some along: soft hyphens, joiners, the marks of a direction. */
const UNSEEN = /\p{Cf}/gu

export function parseAddressList(text: string): RecipientEntry[] {
  return recipients(text).map(({ typed: _, ...entry }) => entry)
}

/** What Send would refuse, as it was typed. */
export function invalidEntries(text: string): string[] {
  return recipients(text)
    .filter(({ address }) => !ADDRESS.test(address))
    .map(({ typed }) => typed)
}

/** Reads back as the same recipients, also after the user has added others. */
export function formatAddressList(entries: readonly AddressView[]): string {
  return entries
    .map(({ name = '', address = '' }) => written(name.trim(), address.trim()))
    .filter((entry) => entry !== '')
    .join(', ')
}

function written(name: string, address: string): string {
  if (address === '') return /[,;<>"]/.test(name) ? quoted(name) : name
  if (name !== '' && !sameText(name, address)) return `${writtenName(name)} <${address}>`
  if (/[<>"]/.test(address)) return address // as typed: each reading and writing would add another pair
  if (!address.includes('@')) return quoted(address)
  return /[,;]/.test(address) ? `<${address}>` : address
}

/** Senders put addresses into their names ("ana@example.com via Docs"), which must not be taken for recipients. */
function writtenName(name: string): string {
  return /[,;<>]/.test(name) || couldBeAddress(name) ? quoted(name) : name
}

/** Each recipient once, as first typed. */
function recipients(text: string): Recipient[] {
  const seen = new Set<string>()
  return segments(text)
    .map((typed) => ({ ...parseSegment(typed), typed }))
    .filter(({ name, address, typed }) => {
      const key = (address || typed).toLowerCase()
      const isNew = (name || address) && !seen.has(key)
      seen.add(key)
      return isNew
    })
}

function segments(text: string): string[] {
  const pieces = rawSegments(text)
  // Outlook writes "Last, First <address>" without quotes, in lists that it separates by semicolons.
  const isFromOutlook = pieces.some(({ sep }) => sep === ';')
  return (isFromOutlook ? mergeOutlookNames(pieces) : pieces.map((piece) => piece.text)).flatMap(
    expandWhitespaceAddresses,
  )
}

/** Cuts the field at each separator that stands in neither quotes nor angle brackets. */
function rawSegments(text: string): RawPiece[] {
  const pieces: RawPiece[] = []
  let start = 0
  let isQuoted = false
  let isAngled = false
  const endPiece = (end: number, sep: RawPiece['sep']) => {
    const piece = text.slice(start, end).trim()
    if (piece !== '') pieces.push({ text: piece, sep })
    start = end + 1
  }
  for (let index = 0; index < text.length; index++) {
    const character = text[index]
    if (character === '\\') index++
    else if (character === '"' && !isAngled) isQuoted = !isQuoted
    else if (isQuoted) continue
    else if (character === '<') isAngled = true
    else if (character === '>') isAngled = false
    else if (!isAngled && isSeparator(character)) endPiece(index, character)
  }
  endPiece(text.length, 'end')
  return pieces
}

function isSeparator(character: string): character is ',' | ';' | '\n' | '\r' {
  return ',;\n\r'.includes(character)
}

function mergeOutlookNames(pieces: readonly RawPiece[]): string[] {
  const merged: string[] = []
  for (let index = 0; index < pieces.length; index++) {
    const { text, sep } = pieces[index]
    const next = pieces[index + 1]?.text ?? ''
    const isLastName = sep === ',' && !/[@<>"]/.test(text) && bracketPair(next) !== null
    merged.push(isLastName ? `${text}, ${next}` : text)
    if (isLastName) index++
  }
  return merged
}

/** A list can be pasted without any separator. */
function expandWhitespaceAddresses(piece: string): string[] {
  if (/[<>"]/.test(piece)) return [piece]
  const words = piece.split(/\s+/)
  return words.every((word) => word.includes('@')) ? words : [piece]
}

function parseSegment(segment: string): RecipientEntry {
  const brackets = bracketPair(segment)
  if (!brackets) return { address: cleanAddress(unquoted(segment)) }
  const address = cleanAddress(segment.slice(brackets.open + 1, brackets.close))
  const before = segment.slice(0, brackets.open).trim()
  const after = segment.slice(brackets.close + 1).trim()
  const name = unquoted(before)
  const isComment = /^\([^()]*\)$/.test(after)
  const isUnnamed = sameText(cleanAddress(name), address)
  const hidesRecipient = (!isUnnamed && couldBeAddress(before)) || (after !== '' && !isComment)
  if (hidesRecipient) return { address: segment }
  return { ...(name && !isUnnamed && { name }), address }
}

function bracketPair(text: string): { open: number; close: number } | null {
  const open = text.lastIndexOf('<')
  const close = text.lastIndexOf('>')
  return open !== -1 && close > open ? { open, close } : null
}

/** Outside its closed quotes. */
function couldBeAddress(name: string): boolean {
  const unquotedRest = name.replace(/"(?:[^"\\]|\\.)*("?)/g, (run, end) => (end ? '' : run))
  return /[@<>"]/.test(unquotedRest)
}

/** Outlook puts who is in nobody's contacts into single quotes: 'ana@example.com'. */
function cleanAddress(address: string): string {
  const seen = address.replace(UNSEEN, '').trim()
  return seen.replace(/^'(.+)'$/, '$1')
}

function quoted(text: string): string {
  return `"${text.replace(/["\\]/g, '\\$&')}"`
}

function unquoted(text: string): string {
  const isQuoted = text.length > 1 && text.startsWith('"') && text.endsWith('"')
  return (isQuoted ? text.slice(1, -1).replace(/\\(.)/g, '$1') : text).trim()
}

function sameText(a: string, b: string): boolean {
  return a.toLowerCase() === b.toLowerCase()
}
