import type { MessageField } from './message-block-types.ts'

/** What one line of a plain-text mail is by itself. */
export type MessageLine =
  | { readonly kind: 'prose'; readonly text: string }
  /** Names what follows it. */
  | { readonly kind: 'caption'; readonly text: string }
  | { readonly kind: 'item'; readonly text: string }
  | { readonly kind: 'field'; readonly field: MessageField }

/** The longest label of a field, a caption or a button. */
export const LABEL_MAX = 40

export function lineKind(line: string): MessageLine {
  const item = bulletOn(line)
  if (item !== null) return { kind: 'item', text: item }
  const caption = captionOn(line)
  if (caption !== null) return { kind: 'caption', text: caption }
  const field = fieldOn(line)
  return field ? { kind: 'field', field } : { kind: 'prose', text: line }
}

/** The line without the asterisks around all of it. A line stressed in part keeps them. */
export function unemphasised(line: string): string {
  const text = line.trim()
  return /^(\*\*?)([^\s*](?:[^*\n]*[^\s*])?)\1$/.exec(text)?.[2] ?? text
}

/** A label and its value. The space behind the colon tells them from times and addresses, commas from a sentence. */
export function fieldOn(line: string): MessageField | null {
  const [, label, value] = /^([^:]{1,40}):[ \t]+(\S.*)$/s.exec(unemphasised(line)) ?? []
  if (!label || /[.!?,;]/.test(label) || value.startsWith('/')) return null
  return { label, value }
}

export function captionOn(line: string): string | null {
  const text = unemphasised(line)
  if (!text.endsWith(':') || text.length > LABEL_MAX) return null
  const name = text.slice(0, -1).trim()
  return name === '' || name.includes(':') ? null : name
}

/** A number is a day, a plus or minus before one its sign: such a line stays as it was written. */
function bulletOn(line: string): string | null {
  return /^[ \t]*(?:[*•·◦‣]|-(?![ \t]+\d))[ \t]+(\S.*)$/s.exec(line)?.[1].trimEnd() ?? null
}
