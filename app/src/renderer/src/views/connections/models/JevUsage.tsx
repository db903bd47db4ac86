/*
 * Shows the request, token and stage counters from the Jev status in a section that is folded
 * until opened. It counts nothing itself, so the numbers are as recent as the status it is given.
 */
import type { JevStatus } from '#shared/jev.ts'
import './JevUsage.css'

/** Since the application has started. */
export function JevUsage({ jev }: { readonly jev: JevStatus }) {
  const { counters, reviewer, sorter } = jev
  return (
    <details className="jev-usage">
      <summary>Usage this session</summary>
      <p>
        {counters.requests.toLocaleString()} Jev requests · {counters.inputTokens.toLocaleString()} input tokens · cost
        estimate unavailable
      </p>
      <p>
        Reviewer: {reviewer.fast} Jev-only · {reviewer.enrichment} enriched · {reviewer.fallback} fallback ·{' '}
        {reviewer.cliCalls} CLI calls
      </p>
      <p>
        Sorter: {sorter.fast} Jev-only · {sorter.fallback} fallback · {sorter.cliCalls} CLI calls
      </p>
    </details>
  )
}
