/*
 * Asks the service two choice questions about each thread, one for its branch and one for its
 * vendor, and turns the answers into a route or a named reason to fall back. The options are built
 * from the same lists of known labels that later decode the answers, so an option key carries no
 * more than a position in its list. The decisions, fallbacks included, are then handed to the
 * inherited combine.
 */
import type { JevAnswer, JevQuestions } from '@tolvane/providers/jev-answers.ts'
import type { JevResult } from '@tolvane/providers/jev-client.ts'
import type { InferenceResult } from '../pass/inference.ts'
import type { RouteDecision } from '../sorter/route-decision.ts'
import type { SorterInference, SorterInput } from '../sorter/sorter-inference.ts'
import { buildSorterPrompt, type KnownLabels, type SorterContext } from '../sorter/sorter-prompt.ts'
import type { HybridDecision } from './hybrid-decision.ts'
import { HybridInference } from './hybrid-inference.ts'
import { instructions, thresholdFor } from './jev-questions.ts'

/** The service takes 255 options, and two are not labels. */
const MAX_LABELS = 253

/** Files threads for the Sorter. */
export class JevSorterInference extends HybridInference<SorterInput, RouteDecision> implements SorterInference {
  async infer(input: SorterInput): Promise<InferenceResult> {
    const { threads, context, confidenceFloor } = input
    const { branches, vendors } = context.known
    const threshold = thresholdFor(confidenceFloor)
    // The longer list decides for both questions. With 254 branches and 2 vendors, every thread
    // gets the label_limit fallback and evaluate is not called; with 253, the two fixed options
    // fill the 255 exactly.
    const decisions =
      Math.max(branches.length, vendors.length) > MAX_LABELS
        ? threads.map(() => ({ fallback: 'label_limit' as const }))
        : await this.evaluate(input, sortQuestions(context), (result) => sortDecision(result, context.known, threshold))
    return this.combine(input, decisions, 'routes')
  }
}

function sortQuestions(context: SorterContext): JevQuestions {
  const prompt = buildSorterPrompt(context)
  const { branches, vendors } = context.known
  return {
    branch: {
      type: 'choice',
      instructions: instructions(prompt, 'Which company location is the thread about?'),
      criteria: criteria(branches),
    },
    vendor: {
      type: 'choice',
      instructions: instructions(prompt, 'Which outside organisation is the thread with? Internal mail has none.'),
      criteria: criteria(vendors),
    },
  }
}

const LABEL = 'label_'

/** The options of a question about a list of labels. */
export function criteria(labels: readonly string[]): Readonly<Record<string, string>> {
  // Two labels become label_0 and label_1 beside the fixed options. The prefix keeps a label whose
  // text is "none" from replacing the fixed one.
  return {
    none: 'No label applies.',
    unknown: 'There is such a location or organisation, but it is not listed.',
    ...Object.fromEntries(labels.map((label, index) => [`${LABEL}${index}`, label])),
  }
}

/** What the service's answers about one thread amount to. */
export function sortDecision(result: JevResult, known: KnownLabels, threshold: number): HybridDecision<RouteDecision> {
  const { branch, vendor }: Readonly<Record<string, JevAnswer | undefined>> = result.answers
  if (branch?.type !== 'choice' || vendor?.type !== 'choice') return { fallback: 'invalid_response', result }
  if (branch.choice === 'unknown' || vendor.choice === 'unknown') return { fallback: 'new_label', result }
  // The weaker answer speaks for both: 0.95 and 0.7 give 0.7, which is uncertain at a threshold of
  // 0.8.
  const confidence = Math.min(branch.confidence, vendor.confidence)
  if (confidence < threshold) return { fallback: 'uncertain', result }
  // Reverses criteria: label_12 loses its prefix and becomes index 12, so the list must still be
  // in the order in which it was asked.
  const labelOf = (choice: string, labels: readonly string[]) =>
    choice === 'none' ? null : (labels[Number(choice.slice(LABEL.length))] ?? null)
  const value = {
    branch: labelOf(branch.choice, known.branches),
    vendor: labelOf(vendor.choice, known.vendors),
    confidence,
  }
  return { value, enrich: false, result }
}
