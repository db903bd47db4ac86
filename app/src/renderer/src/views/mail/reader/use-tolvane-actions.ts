import { type RefObject, useRef } from 'react'
import type { ConversationView } from '#shared/views/mailbox.ts'
import type { DraftingOutcome } from '../../../agents/drafting-words.ts'
import { askAgent, workingOn } from '../../../mail-row/agent-work.ts'
import { COMPLETE, HIDE, SNOOZE, type ThreadChange } from '../../../mail-row/thread-changes.ts'
import { runRowActionsSequentially } from '../../../rows/row-menu/run-row-actions.ts'
import { newestShown } from '../../../thread/shown-messages.ts'
import { retryText } from '../../../window/agent-runs/retry-text.ts'
import { openFailureOf, useAgentFailures } from '../../../window/agent-runs/use-agent-failures.ts'
import { sendWindowEvent } from '../../../window/window-events.ts'
import { changeFailed, noticeEnded, reported } from '../state/change-transitions.ts'
import { type InboxNotice, noticeOf } from '../state/inbox-state.ts'
import type { Update } from '../state/list-transitions.ts'
import { conversationHidden, listOutdated, threadOutdated } from '../state/reader-transitions.ts'
import type { ToolbarAction } from '../toolbar/toolbar-plan.ts'

const NOTICE_S = 6
const LEFT_FOR_NEW_MAIL = 'Left 1 thread open — new mail has come in, and shows here now'

interface Result {
  readonly state: DraftingOutcome
  readonly message: string
}

/** What the user can do to the open conversation in this application. The mailbox is not touched. */
export function useTolvaneActions(
  { threadId, subject, receivedAt }: ConversationView,
  update: Update,
  scroller: RefObject<HTMLElement | null>,
  onAskVesk?: (threadId: string, subject: string) => void,
): ToolbarAction[] {
  const { failures } = useAgentFailures(threadId)
  const incident = openFailureOf(failures, [threadId])
  const underWay = useRef(new Set<string>())

  /** Says what comes of it, wherever the user is by then. `note` is for what takes long. */
  const act = async (id: string, work: () => Promise<Result>, note?: string) => {
    const press = `${id} ${threadId}`
    if (underWay.current.has(press)) return // the second press of a double click
    underWay.current.add(press)
    const working: InboxNotice | undefined = note ? { text: note, operationIds: [], endsAt: null } : undefined
    update(changeFailed(undefined))
    if (working) update(reported(working))
    const { state, message } = await work()
    underWay.current.delete(press)
    if (working) update(noticeEnded(working))
    update(state === 'error' ? changeFailed({ sentence: message }) : reported(noticeOf(message, NOTICE_S)))
    sendWindowEvent('tolvane:refresh')
  }

  const change = async ({ change: changeOne, describe, explain }: ThreadChange): Promise<Result> => {
    const newest = newestShown(scroller.current) ?? receivedAt
    const { state, text } = await runRowActionsSequentially(
      [threadId],
      (id) => changeOne(id, newest),
      describe,
      async (ids) => {
        if (!(await explain?.(ids, () => newest))) return undefined
        update(threadOutdated)
        return LEFT_FOR_NEW_MAIL
      },
    )
    return { state, message: text }
  }
  const hide = async () => {
    const result = await change(HIDE)
    if (result.state !== 'error') update(conversationHidden(threadId))
    return result
  }
  const retry = async (incidentId: string): Promise<Result> => {
    try {
      const outcome = await window.tolvane.retryFailedItems(incidentId)
      sendWindowEvent('tolvane:agent-failure-change')
      update(listOutdated)
      return { state: outcome.error ? 'error' : 'success', message: retryText(outcome) }
    } catch {
      return { state: 'error', message: 'Could not retry failed items. They remain pending.' }
    }
  }

  const actions: ToolbarAction[] = [
    { id: 'done', label: 'Done', onSelect: () => act('done', () => change(COMPLETE)) },
    { id: 'snooze', label: 'Snooze', onSelect: () => act('snooze', () => change(SNOOZE)) },
    { id: 'hide', label: 'Hide', onSelect: () => act('hide', hide) },
  ]
  if (onAskVesk) {
    actions.push({ id: 'ask', label: 'Ask Vesk', onSelect: () => onAskVesk(threadId, subject || '(no subject)') })
  }
  actions.push({
    id: 'tasks',
    label: 'Tasks',
    onSelect: () => act('tasks', () => askAgent('tasker', threadId), workingOn('tasker', 1, 1)),
  })
  if (incident) {
    const onSelect = () => act('retry-failed', () => retry(incident.id), 'Retrying pending items…')
    actions.push({ id: 'retry-failed', label: 'Retry failed items', onSelect })
  }
  return actions
}
