/** The text without the blanks around it. Anything else reads as none. */
export function trimmed(value: unknown): string {
  return typeof value === 'string' ? value.trim() : ''
}

/** From 0 to 1. A number in quotes is one all the same; what is none counts as 0. */
export function confidenceIn(value: unknown): number {
  const number = typeof value === 'number' ? value : Number(trimmed(value))
  return Number.isFinite(number) ? Math.min(1, Math.max(0, number)) : 0
}
