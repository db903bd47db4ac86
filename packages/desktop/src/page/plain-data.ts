/** Taken at once: a page may replace them later, and what it sends must still be its own call and nothing else. */
const { parse, stringify } = JSON

/** Begins a text that stands for what JSON lacks. A text that begins so by itself gets one more. */
const MARK = '\u0001'

/** JSON that keeps null, absent and omitted apart, and numbers that are none. */
export function encode(value: unknown): string {
  return stringify(value, (_key, part) => {
    if (part === undefined) return MARK
    if (typeof part === 'string' && part[0] === MARK) return MARK + part
    return typeof part === 'number' && !(part - part === 0) ? MARK + part : part
  })
}

export function decode(text: string): unknown {
  const value: unknown = parse(text)
  return text.includes('\\u0001') ? restored(value) : value
}

function restored(value: unknown): unknown {
  if (typeof value === 'string') return value[0] === MARK ? unmarked(value.slice(1)) : value
  if (typeof value !== 'object' || value === null) return value
  for (const [key, part] of Object.entries(value)) (value as Record<string, unknown>)[key] = restored(part)
  return value
}

function unmarked(text: string): unknown {
  if (text === '') return undefined
  return text[0] === MARK ? text : Number(text)
}
