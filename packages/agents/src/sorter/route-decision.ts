import { confidenceIn } from '../pass/answer-fields.ts'
import type { KnownLabels } from './sorter-prompt.ts'

/** Where a thread belongs, as the model says. */
export interface RouteDecision {
  readonly branch: string | null
  readonly vendor: string | null
  readonly confidence: number
}

/** Labels come from a model that read strangers' mail, and later prompts repeat them to it. */
const MAX_LABEL_CHARS = 120

export function readRoute(answer: unknown): RouteDecision {
  const { branch, vendor, confidence } = (answer ?? {}) as Readonly<Record<keyof RouteDecision, unknown>>
  return {
    branch: typeof branch === 'string' ? branch : null,
    vendor: typeof vendor === 'string' ? vendor : null,
    confidence: confidenceIn(confidence),
  }
}

/** The labels that the thread gets: none when the model isn't sure enough, and known ones in their known spelling. */
export function labelsOf({ branch, vendor, confidence }: RouteDecision, floor: number, known: KnownLabels) {
  if (confidence < floor) return { branch: null, vendor: null }
  return { branch: canonical(branch, known.branches), vendor: canonical(vendor, known.vendors) }
}

/** Only case and spacing are folded: a label with another word in it is another label. */
export function canonical(label: unknown, known: readonly string[]): string | null {
  if (typeof label !== 'string') return null
  const plain = label.trim().replace(/\s+/g, ' ').slice(0, MAX_LABEL_CHARS).trimEnd()
  if (plain === '') return null
  return known.find((each) => each.toLowerCase() === plain.toLowerCase()) ?? plain
}
