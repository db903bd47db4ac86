/*
 * Shows failed agent runs, lets the user retry or dismiss them, and offers a test of the AI
 * provider. The list comes from `useAgentFailures` and is polled. The three actions go through
 * `act`, which keeps one message for the whole panel and, after a successful retry or dismissal,
 * tells first the parent and then the window. The same content is then drawn openly or, when
 * compact, folded or left out.
 */
import { type ReactNode, useEffect, useState } from 'react'
import { Button } from '../components/Button.tsx'
import { ErrorNote } from '../components/notes/ErrorNote.tsx'
import { useAction } from '../hooks/use-action.ts'
import { useKeptFocus } from '../hooks/use-kept-focus.ts'
import { usePolling } from '../hooks/use-polling.ts'
import { useFocusReturn } from '../rows/use-focus-return.ts'
import { retryText } from '../window/agent-runs/retry-text.ts'
import { useAgentFailures } from '../window/agent-runs/use-agent-failures.ts'
import { sendWindowEvent } from '../window/window-events.ts'
import { AgentFailureRow } from './AgentFailureRow.tsx'
import './AgentRecovery.css'

export interface AgentRecoveryProps {
  /** Whose failures are listed. All, unless they are named. */
  readonly agents?: readonly string[]
  /** Something was retried or dismissed. */
  readonly onChanged?: () => void
  /** For a screen that is about other things: folded, and not there while there is nothing to say. */
  readonly compact?: boolean
  /**
   * Also lists failures that have a `resolvedAt`. Off by default.
   */
  readonly showResolved?: boolean
}

const EVERY_MS = 15_000
const MESSAGE_MS = 8000

/**
 * Names the running action and also tells `act` that nothing was changed. The other names that
 * `act` gets are failure ids.
 */
const CHECK = 'check'
const RETRY_FAILED = 'The retry could not start. The items remain pending.'

/** What the agents could not do, to be tried again or put aside. */
export function AgentRecovery({ agents, onChanged, compact = false, showResolved = false }: AgentRecoveryProps) {
  // A failed load does not empty `failures`, so the error note and the rows known before can stand
  // together.
  const { failures, hasFailed, refresh } = useAgentFailures()
  usePolling(EVERY_MS, refresh)
  const { running, run } = useAction()
  const [message, setMessage] = useState('')
  // Only a compact panel drops its message by itself, since there a message alone is enough to
  // keep the panel on screen. The cleanup stops the old timer whenever the message changes, so a
  // new one gets its full 8 seconds.
  useEffect(() => {
    if (!compact || message === '') return
    const timer = setTimeout(() => setMessage(''), MESSAGE_MS)
    return () => clearTimeout(timer)
  }, [compact, message])

  // Both conditions must hold. With `agents` as `['reviewer']`, an open failure of the chaser is
  // left out. An empty array is not the same as none given: it lists nothing.
  const listed = failures.filter(
    ({ agent, resolvedAt }) => (showResolved || resolvedAt === null) && (!agents || agents.includes(agent)),
  )
  // `ask` makes the call and gives the sentence for success. `failed` is shown in place of
  // whatever was thrown.
  const act = (name: string, ask: () => Promise<string>, failed: string) =>
    run(name, async () => {
      // Takes away the previous outcome while the new call runs, so that it isn’t read as the
      // answer to this press.
      setMessage('')
      try {
        setMessage(await ask())
      } catch {
        // Returns before the notices below: after a failed call neither the parent nor the window
        // is told of a change.
        return setMessage(failed)
      }
      if (name === CHECK) return
      // Stands outside the `try`, so an error thrown by the parent’s callback is not shown as a
      // failed retry or dismissal.
      onChanged?.()
      sendWindowEvent('tolvane:agent-failure-change') // this panel hears it too
    })
  const check = async () => (await window.tolvane.checkAiProvider()).message
  const retry = async (id: string) => {
    const outcome = await window.tolvane.retryFailedItems(id)
    // The count of untouched items is handed over as an ending. With 4 it reads “; 4 left
    // untouched”, and the outcome’s note follows it.
    return retryText(outcome, `; ${outcome.untouched} left untouched`)
  }
  const dismiss = async (id: string) => {
    await window.tolvane.dismissAgentFailure(id)
    return 'Dismissed. Nothing was retried.'
  }

  // One action blocks the check and is passed to all rows, not just to the row it belongs to.
  // Reloading the list stays possible.
  const isBusy = running !== null
  const content = (
    <>
      <header className="agent-recovery__head">
        <h2>Agent recovery</h2>
        <Button
          title="Tests the AI provider with fabricated content, not your mail."
          disabled={isBusy}
          focusableWhenDisabled
          onClick={() => act(CHECK, check, 'Could not complete the synthetic provider check.')}
        >
          Check AI provider
        </Button>
        {hasFailed && <Button onClick={refresh}>Retry loading failures</Button>}
      </header>
      {hasFailed && <ErrorNote>Could not load recent agent failures.</ErrorNote>}
      {message && <p role="status">{message}</p>}
      {listed.length > 0 && (
        <ul className="agent-recovery__list">
          {listed.map((failure) => (
            <AgentFailureRow
              key={failure.id}
              failure={failure}
              isBusy={isBusy}
              onRetry={() => act(failure.id, () => retry(failure.id), RETRY_FAILED)}
              onDismiss={() => act(failure.id, () => dismiss(failure.id), 'Could not dismiss this failure.')}
            />
          ))}
        </ul>
      )}
    </>
  )
  if (!compact) return <Panel>{content}</Panel>
  // Comes after all the hooks, so polling goes on while nothing is drawn, and the panel appears
  // once a failure turns up.
  if (listed.length === 0 && !hasFailed && message === '') return null
  return (
    <Panel>
      <details>
        <summary>{hasFailed ? 'Could not load agent failures' : summaryOf(listed.length)}</summary>
        {content}
      </details>
    </Panel>
  )
}

/** Whatever goes in it by a press, the focus stays near. */
function Panel({ children }: { readonly children: ReactNode }) {
  // One ref for both hooks and the element, so that they work on the same region.
  const panel = useFocusReturn()
  useKeptFocus(panel)
  return (
    // biome-ignore lint/a11y/useSemanticElements: a section has no ref of this type
    <div ref={panel} className="agent-recovery" role="region" aria-label="Agent recovery">
      {children}
    </div>
  )
}

function summaryOf(count: number): string {
  // Reached when a message outlives the last row, as after dismissing the only failure.
  if (count === 0) return 'Agent recovery complete'
  return `${count} agent ${count === 1 ? 'run needs' : 'runs need'} attention`
}
