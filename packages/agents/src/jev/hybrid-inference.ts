import type { JevQuestions } from '@tolvane/providers/jev-answers.ts'
import { JEV_MODEL, type JevClient, type JevResult } from '@tolvane/providers/jev-client.ts'
import { NO_USAGE, type TokenUsage } from '@tolvane/providers/provider.ts'
import { SchemaViolationError } from '@tolvane/providers/provider-errors.ts'
import { indexByThread } from '../pass/echo-numbers.ts'
import type { InferenceItemMeta, InferenceResult } from '../pass/inference.ts'
import type { PromptContext } from '../prompt/prompt-context.ts'
import type { RenderedThread } from '../thread/render-thread.ts'
import { explained } from './explanation.ts'
import { counters, type HybridCounters, type HybridDecision } from './hybrid-decision.ts'

export interface HybridInput {
  readonly threads: readonly RenderedThread[]
  readonly context: PromptContext
  readonly confidenceFloor: number
  readonly single: boolean
}

/** The model that takes over where the service isn't sure. */
interface OtherModel<Input> {
  infer(input: Input): Promise<InferenceResult>
}

/** A thread that the other model has to decide or to explain. */
interface Pending<Value extends object> {
  /** From 1, as the agent counts. */
  readonly number: number
  readonly thread: RenderedThread
  readonly decision: HybridDecision<Value>
}

/** What is known of a call's threads, by their numbers. */
interface Findings {
  readonly answers: Map<number, object>
  readonly itemMeta: Map<number, InferenceItemMeta>
  readonly failures: Map<number, Error>
  readonly usage: TokenUsage[]
}

/**
 * Lets the classification service decide what it is sure of, and puts the other threads of a call to another model, all
 * together. To the agent this is one inference like any other.
 */
export class HybridInference<Input extends HybridInput, Value extends object> {
  readonly jev: JevClient
  readonly fallback: OtherModel<Input>
  readonly counters: HybridCounters

  constructor(jev: JevClient, fallback: OtherModel<Input>, counts = counters()) {
    this.jev = jev
    this.fallback = fallback
    this.counters = counts
  }

  /** Asks the service the same about every thread, all at once: its client keeps that within bounds. */
  protected evaluate(
    { threads, context }: Input,
    questions: JevQuestions,
    decide: (result: JevResult) => HybridDecision<Value>,
  ): Promise<HybridDecision<Value>[]> {
    const decisions = threads.map(async ({ text }) => {
      const result = await this.jev.evaluate({ context, correspondence: text }, questions).catch(() => null)
      return result ? decide(result) : ({ fallback: 'jev_unavailable' } as const)
    })
    return Promise.all(decisions)
  }

  /** Takes one decision for each thread. `field` is the list in which an answer about several has its entries. */
  async combine(
    input: Input,
    decisions: readonly HybridDecision<Value>[],
    field: 'classifications' | 'routes',
  ): Promise<InferenceResult> {
    const findings: Findings = { answers: new Map(), itemMeta: new Map(), failures: new Map(), usage: [] }
    const pending: Pending<Value>[] = []
    for (const [index, decision] of decisions.entries()) {
      const number = index + 1
      this.counters[wayOf(decision)]++
      if (decision.result) findings.usage.push(decision.result.usage)
      if ('fallback' in decision || decision.enrich) pending.push({ number, thread: input.threads[index], decision })
      else {
        findings.answers.set(number, decision.value)
        findings.itemMeta.set(number, decidedBy(decision.result))
      }
    }
    const startedAt = performance.now()
    if (pending.length > 0) await this.#askOther(input, pending, field, findings)
    const waitedMs = Math.round(performance.now() - startedAt)

    const { answers, itemMeta, failures, usage } = findings
    const entries = [...answers].map(([thread, answer]) => ({ ...answer, thread }))
    return {
      value: input.single ? answers.get(1) : { [field]: entries },
      text: '',
      usage: sumOf(usage),
      costCents: null,
      provider: 'jev-hybrid',
      model: decisions.findLast((decision) => 'value' in decision)?.result?.model ?? JEV_MODEL,
      durationMs: Math.max(0, ...decisions.map(({ result }) => result?.durationMs ?? 0)) + waitedMs,
      itemMeta,
      failures,
    }
  }

  /** One call for all of them. When it fails, so do they, and what the service had decided for them is not kept. */
  async #askOther(
    input: Input,
    pending: readonly Pending<Value>[],
    field: string,
    { answers, itemMeta, failures, usage }: Findings,
  ): Promise<void> {
    this.counters.cliCalls++
    const single = pending.length === 1
    const threads = pending.map(({ thread }) => thread)
    const decisions = pending.map(({ decision }) => ('value' in decision ? decision.value : null))
    let result: InferenceResult
    try {
      // The Reviewer's model is told of the decisions. The Sorter's has none to explain.
      result = await this.fallback.infer({ ...input, threads, single, decisions })
    } catch (error) {
      for (const { number } of pending) failures.set(number, error as Error) // adapters throw nothing else
      return
    }
    usage.push(result.usage)
    const list = (result.value as Readonly<Record<string, unknown>> | null)?.[field]
    const entries = single ? new Map([[1, result.value]]) : indexByThread(list, pending.length)
    for (const [index, { number, decision }] of pending.entries()) {
      const answer = completed(decision, entries.get(index + 1))
      if (answer) {
        answers.set(number, answer)
        itemMeta.set(number, answeredBy(result, decision, index === 0))
      } else failures.set(number, new SchemaViolationError(result.provider))
    }
  }
}

function wayOf(decision: HybridDecision): 'fast' | 'enrichment' | 'fallback' {
  if ('fallback' in decision) return 'fallback'
  return decision.enrich ? 'enrichment' : 'fast'
}

/** Null: the other model's part of the answer can't be used. What it decided itself is for the agent to check. */
function completed(decision: HybridDecision, answer: unknown): object | null {
  if (typeof answer !== 'object' || answer === null || Array.isArray(answer)) return null
  return 'value' in decision ? explained(decision.value, answer) : answer
}

function decidedBy({ model, usage, durationMs }: JevResult): InferenceItemMeta {
  return { decisionProvider: 'jev', model, usage, durationMs }
}

/** `isFirst`: of the threads that shared the other model's call, the one that bears its tokens. */
function answeredBy(call: InferenceResult, decision: HybridDecision, isFirst: boolean): InferenceItemMeta {
  const { provider, model } = call
  const usage = sumOf([decision.result?.usage ?? NO_USAGE, isFirst ? call.usage : NO_USAGE])
  const durationMs = (decision.result?.durationMs ?? 0) + call.durationMs
  if ('fallback' in decision) {
    return { decisionProvider: provider, model, usage, durationMs, fallbackReason: decision.fallback }
  }
  return { ...decidedBy(decision.result), usage, durationMs, enrichmentProvider: provider, enrichmentModel: model }
}

function sumOf(usages: readonly TokenUsage[]): TokenUsage {
  const total = (count: keyof TokenUsage) => usages.reduce((sum, usage) => sum + usage[count], 0)
  return {
    inputTokens: total('inputTokens'),
    outputTokens: total('outputTokens'),
    cacheReadTokens: total('cacheReadTokens'),
    cacheWriteTokens: total('cacheWriteTokens'),
  }
}
