import type { AgentFailureView, DrafterOutcome, TaskerOutcome } from '#shared/views/agent-runs.ts'
import { passMeta } from '../window/agent-runs/pass-meta.ts'

/** How an agent's pass over one thread ended. */
export type MenuPassReport = Pick<
  DrafterOutcome | TaskerOutcome,
  'failed' | 'attempted' | 'failures' | 'costCents' | 'durationMs' | 'limitReached' | 'error'
>

/** How far an agent is that goes through threads one by one. */
export interface MenuLoop {
  /** No further thread is worth a call. */
  readonly stop: boolean
  /** Left for another try: the threads that failed, then those that were never tried. */
  readonly remainingIds: readonly string[]
  /** How many were never tried because the provider had failed twice in a row. */
  readonly leftUndone: number
  readonly failed: number
  /** The first sentence that a pass reported. */
  readonly error?: string
  /** What the first failure says of itself. A pass can have one and report no error, as with a spent quota. */
  readonly reason?: string
  readonly meta: string
}

const TRANSIENT_STOP = 2

/** Counts the passes in a row whose provider failed in a way that the next request may not meet. */
export class PassStreak {
  #count = 0

  /** Whether the provider seems to be down. A fault of our own says nothing about it, either way. */
  record(failures: readonly AgentFailureView[] = []): boolean {
    if (failures.length === 0) this.#count = 0
    else if (failures.some(({ transient }) => transient)) this.#count++
    return this.#count >= TRANSIENT_STOP
  }
}

/** `reports` has one entry for each thread that was tried, in the order of `ids`. */
export function menuLoop(ids: readonly string[], reports: readonly MenuPassReport[]): MenuLoop {
  const sums = summary(reports)
  const streak = new PassStreak()
  const unfinished: string[] = []
  for (const [place, { failed, attempted = 0, failures = [] }] of reports.entries()) {
    const [id, ...untried] = ids.slice(place)
    const endsAll = failures.some(({ providerWide }) => providerWide)
    if (id !== undefined && (failed > 0 || endsAll)) unfinished.push(id) // a spent quota counts nothing as failed
    if (endsAll) return { ...sums, stop: true, remainingIds: [...unfinished, ...untried], leftUndone: 0 }

    const isDown = attempted > 0 && streak.record(failures)
    if (isDown && untried.length > 0) {
      return { ...sums, stop: true, remainingIds: [...unfinished, ...untried], leftUndone: untried.length }
    }
  }
  return { ...sums, stop: false, remainingIds: unfinished, leftUndone: 0 }
}

/** Undefined when it went well, and the caller says what came of it. `fallback` is for a loop that made nothing. */
export function menuLoopFailure(loop: MenuLoop, fallback?: string): string | undefined {
  const { failed, leftUndone, error, meta } = loop
  if (leftUndone > 0) return menuPassFailureText(failed, leftUndone, meta)
  return error ?? fallback ?? (failed > 0 ? menuPassFailureText(failed, 0, meta) : undefined)
}

export function menuPassFailureText(failed: number, undone: number, meta: string): string {
  const threads = undone === 1 ? 'thread was' : 'threads were'
  const stopped = undone > 0 ? ` Stopped after two provider failures in a row; ${undone} ${threads} left undone.` : ''
  return `${failed} failed.${stopped} Retry from this row menu.${meta}`
}

function summary(reports: readonly MenuPassReport[]): Pick<MenuLoop, 'failed' | 'error' | 'reason' | 'meta'> {
  const prices = reports.map(({ costCents }) => costCents).filter((cents) => cents !== null)
  return {
    failed: sumOf(reports.map(({ failed }) => failed)),
    error: reports.find(({ error }) => error)?.error,
    reason: reports.flatMap(({ failures = [] }) => failures).at(0)?.message,
    meta: passMeta({
      costCents: prices.length > 0 ? sumOf(prices) : null,
      durationMs: sumOf(reports.map(({ durationMs }) => durationMs)),
      failed: 0,
      limitReached: reports.some(({ limitReached }) => limitReached),
    }),
  }
}

function sumOf(numbers: readonly number[]): number {
  return numbers.reduce((sum, number) => sum + number, 0)
}
