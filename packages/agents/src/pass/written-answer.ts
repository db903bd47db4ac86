import { confidenceIn, trimmed } from './answer-fields.ts'

/** What the Drafter and the Chaser get back for one item, whatever it held. */
export interface WrittenAnswer {
  readonly body: string
  readonly intent: string
  readonly confidence: number
  readonly skippedBecause: string | null
}

/** A malformed answer reads as one that declines. */
export function readWrittenAnswer(answer: unknown): WrittenAnswer {
  const { body, intent, confidence, skipped_because } = (answer ?? {}) as Readonly<Record<string, unknown>>
  return {
    body: trimmed(body),
    intent: trimmed(intent),
    confidence: confidenceIn(confidence),
    skippedBecause: trimmed(skipped_because) || null,
  }
}

/** Why nothing was written, as the journal and the user read it. */
export function skipReason(
  { confidence, skippedBecause }: WrittenAnswer,
  { isBelowFloor, floor, otherwise }: { isBelowFloor: boolean; floor: number; otherwise: string },
): string {
  if (isBelowFloor) return `below the confidence floor (${confidence.toFixed(2)} < ${floor})`
  return skippedBecause ?? otherwise
}

/** What the journal keeps of an answer that came to nothing, for whoever judges the agent. */
export function skipPayload(
  { body, confidence, skippedBecause }: WrittenAnswer,
  { isWanted, floor }: { readonly isWanted: boolean; readonly floor: number },
) {
  const isBelowFloor = confidence < floor
  return {
    reason: isBelowFloor && isWanted ? 'below_floor' : 'declined',
    confidence,
    floor,
    skippedBecause,
    body: isBelowFloor ? body : null,
  }
}
