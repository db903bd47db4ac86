export interface PassMeta {
  /** Null where the route names no price. */
  readonly costCents: number | null
  readonly durationMs: number
  readonly failed: number
  readonly limitReached: boolean
}

export const STOPPED_EARLY = ' · stopped early: the subscription has no usage left right now, the rest resumes later'

/** Behind the sentence about what an agent's pass did: " · 1.24¢ · 18.3s". */
export function passMeta({ costCents, durationMs, failed, limitReached }: PassMeta): string {
  const seconds = Math.round(durationMs / 100) / 10 // `toFixed` alone makes 0.3 of 350 ms
  const failures = failed > 0 ? `, ${failed} failed` : ''
  const cost = costCents === null ? '' : ` · ${costCents.toFixed(2)}¢`
  return `${failures}${cost} · ${seconds.toFixed(1)}s${limitReached ? STOPPED_EARLY : ''}`
}
