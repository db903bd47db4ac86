/** Reads JSON that was stored earlier. Text that doesn't parse reads as null: one damaged row must not take a whole list with it. */
export function parseStored(json: string): unknown {
  try {
    return JSON.parse(json)
  } catch {
    return null
  }
}

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}
