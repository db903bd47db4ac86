import { isRecord, parseStored } from '../stored-json.ts'
import { isNumbering } from './list-numbers.ts'
import { QUOTE_DEPTH, withSpans } from './rich-message-blocks.ts'
import { compactStoredSpans } from './rich-message-spans.ts'
import type { RichMessageBlock, RichMessageBody, RichMessageSpan } from './rich-message-types.ts'

/** Reads a stored body. One part that is not as it should be, and there is none: the plain text is shown then. */
export function richMessageBodyFromJson(json: string | null | undefined): RichMessageBody | null {
  const stored = parseStored(json ?? '')
  if (!isRecord(stored) || stored.version !== 1 || !isListOf(stored.blocks, (block) => isBlock(block, 0))) return null
  return { version: 1, blocks: withSpans(stored.blocks, compactStoredSpans) }
}

function isBlock(value: unknown, quotesAround: number): value is RichMessageBlock {
  if (!isRecord(value)) return false
  switch (value.kind) {
    case 'paragraph':
      return isListOf(value.spans, isSpan)
    case 'heading':
      return (value.level === 1 || value.level === 2 || value.level === 3) && isListOf(value.spans, isSpan)
    case 'list':
      return (
        typeof value.ordered === 'boolean' &&
        isListOf(value.items, (item) => isListOf(item, isSpan)) &&
        (value.start === undefined || Number.isInteger(value.start)) &&
        (value.numbering === undefined || isNumbering(value.numbering))
      )
    case 'table':
      return isListOf(value.rows, (row) => isRecord(row) && isListOf(row.cells, isCell))
    case 'quote':
    case 'signature':
      return quotesAround < QUOTE_DEPTH && isListOf(value.blocks, (block) => isBlock(block, quotesAround + 1))
    default:
      return value.kind === 'rule'
  }
}

function isCell(value: unknown): boolean {
  return (
    isRecord(value) &&
    typeof value.header === 'boolean' &&
    isListOf(value.spans, isSpan) &&
    [value.columns, value.rows].every((count) => count === undefined || Number.isInteger(count))
  )
}

const WEB_ADDRESS = /^https?:\/\//i

function isSpan(value: unknown): value is RichMessageSpan {
  if (!isRecord(value)) return false
  switch (value.kind) {
    case 'text':
      return typeof value.text === 'string'
    case 'link':
      return typeof value.text === 'string' && isTextLike(value.href, WEB_ADDRESS)
    case 'image':
      return (
        typeof value.alt === 'string' &&
        (value.contentId === undefined || typeof value.contentId === 'string') &&
        (value.href === undefined || isTextLike(value.href, WEB_ADDRESS)) &&
        (value.src === undefined || isTextLike(value.src, /^data:image\/(?:png|jpeg|gif|webp);base64,/i))
      )
    default:
      return false
  }
}

function isListOf<T>(value: unknown, isItem: (item: unknown) => item is T): value is T[]
function isListOf(value: unknown, isItem: (item: unknown) => boolean): value is unknown[]
function isListOf(value: unknown, isItem: (item: unknown) => boolean): boolean {
  return Array.isArray(value) && value.every((item) => isItem(item))
}

function isTextLike(value: unknown, pattern: RegExp): boolean {
  return typeof value === 'string' && pattern.test(value)
}
