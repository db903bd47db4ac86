/*
 * Shows one failed agent run as a list item: a summary, two buttons while it is unresolved, and
 * the ids it concerned, folded away. It keeps no state of its own. Retrying and dismissing are
 * left to the parent, which also says when the buttons are busy.
 */
import type { AgentFailureCategory, AgentFailureIncidentView } from '#shared/views/agent-runs.ts'
import { Button } from '../components/Button.tsx'
import './AgentFailureRow.css'

export interface AgentFailureRowProps {
  readonly failure: AgentFailureIncidentView
  readonly isBusy: boolean
  readonly onRetry: () => void
  readonly onDismiss: () => void
}

export function AgentFailureRow({ failure, isBusy, onRetry, onDismiss }: AgentFailureRowProps) {
  const { agent, resolvedAt, targetIds } = failure
  // The ids of `chaser` are called tasks and those of any other agent threads. Three ids from
  // `tasker` read "3 saved thread IDs".
  const ids = `saved ${agent === 'chaser' ? 'task' : 'thread'} ${targetIds.length === 1 ? 'ID' : 'IDs'}`
  return (
    <li className="agent-failure">
      <span className="agent-failure__text">{failureText(failure)}</span>
      {resolvedAt === null && (
        <>
          <Button disabled={isBusy} focusableWhenDisabled onClick={onRetry}>
            Retry failed items
          </Button>
          <Button
            aria-label={`Dismiss ${agent} failure without retrying`}
            disabled={isBusy}
            focusableWhenDisabled
            onClick={onDismiss}
          >
            Dismiss alert
          </Button>
        </>
      )}
      {targetIds.length > 0 && (
        <details className="agent-failure__ids">
          <summary>
            {targetIds.length} {ids}
          </summary>
          <ul className="selectable">
            {targetIds.map((id) => (
              <li key={id}>{id}</li>
            ))}
          </ul>
        </details>
      )}
    </li>
  )
}

/**
 * The type asks for a text for each known category, so a new one does not compile until it has its
 * entry here.
 */
const CATEGORIES: Readonly<Record<AgentFailureCategory, string>> = {
  provider_unavailable: 'Provider unavailable',
  provider_exit: 'Provider request failed',
  malformed_output: 'Invalid structured response',
  quota: 'Usage limit reached',
  incomplete_response: 'Incomplete response',
  item_error: 'Item processing failed',
}

function failureText(failure: AgentFailureIncidentView): string {
  const { agent, category, attempted, untouched, occurrences, resolvedAt } = failure
  const label = CATEGORIES[category] ?? 'Run failed' // a store that a newer version has written may have others
  // A part that does not apply is `false` and is filtered out. An open quota failure of `tasker`
  // with 1 attempted, 2 untouched and 1 occurrence reads "tasker: Usage limit reached · 1
  // attempted, 2 untouched".
  return [
    `${agent}: ${label} · ${attempted} attempted`,
    untouched > 0 && `, ${untouched} untouched`,
    occurrences > 1 && ` · repeated ${occurrences} times`,
    resolvedAt !== null && ' · resolved',
  ]
    .filter(Boolean)
    .join('')
}
