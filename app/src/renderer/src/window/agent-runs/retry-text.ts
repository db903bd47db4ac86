import type { RetryOutcomeView } from '#shared/views/agent-runs.ts'

/** What came of a retry, in one sentence and what the agent has to add. */
export function retryText({ completed, failed, error, note }: RetryOutcomeView, more = ''): string {
  const counts = `Retried ${completed + failed} pending items: ${completed} finished, ${failed} failed${more}.`
  return [error ?? counts, note].filter(Boolean).join(' ')
}
