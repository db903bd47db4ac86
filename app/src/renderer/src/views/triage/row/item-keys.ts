import type { KeyboardEvent } from 'react'
import type { DraftView } from '#shared/views/drafts.ts'
import type { TriageRow } from '#shared/views/triage.ts'
import { isTypingTarget, ownsItsKeys, type TriageIntent, triageKeyAction } from '../triage-keys.ts'
import type { QueueOfRow } from './queue-of-row.ts'
import type { ItemState } from './use-item.ts'

export interface ItemKeysOptions {
  readonly item: TriageRow
  readonly drafts: readonly DraftView[]
  readonly drafterEnabled: boolean
  readonly state: ItemState
  readonly queue: QueueOfRow
}

const NOT_JUDGED = 'No agent action is on record for this thread, so there is nothing to judge or undo.'

/** The keys of a row: each does what its button does, or says why not. */
export function itemKeys({ item, drafts, drafterEnabled, state, queue }: ItemKeysOptions) {
  const { actionId, threadId, verdict } = item
  const read = () => queue.openReader(item)

  const forJudged = (act: (actionId: string) => void) => () => (actionId ? act(actionId) : state.refuse(NOT_JUDGED))
  const unlessBusy = (act: () => void) => () => {
    if (state.busy === null) act()
  }
  const review = () => {
    const waiting = drafts.filter(({ state: stage }) => stage === 'pending' || stage === 'editing')
    if (waiting.length === 1) queue.openReader(item, waiting[0]?.id)
    else if (waiting.length === 0) state.refuse('No agent has a draft on this thread that waits for review.')
    else state.refuse('Two drafts on this thread go to different people — open them separately.')
  }
  const reply = () => {
    const written = drafts.find(({ kind }) => kind === 'reply')
    if (written) queue.openReader(item, written.id)
    else if (state.busy !== null) return
    else if (drafterEnabled) state.writeReply()
    else state.refuse('The Drafter is turned off in Agents.')
  }
  const acts: Readonly<Record<Exclude<TriageIntent['kind'], 'move'>, (row: Element) => void>> = {
    toggleReader: read,
    done: unlessBusy(state.done),
    reply,
    good: unlessBusy(
      forJudged((id) =>
        verdict === 'good' ? state.refuse('You marked this a good call already.') : state.judge('good', id),
      ),
    ),
    wrong: forJudged(state.toggleNote),
    undo() {
      if (!queue.undoLast()) unlessBusy(forJudged(state.undo))()
    },
    approve: unlessBusy(review),
    snooze: state.toggleSnooze,
    select() {
      queue.toggleSelected(threadId)
      queue.move(threadId, 1)
    },
    chat(row) {
      const { left, bottom } = row.getBoundingClientRect()
      queue.openChat(item, { x: left + 24, y: bottom, element: row })
    },
  }

  return (event: KeyboardEvent) => {
    const { key, target, currentTarget, repeat, ctrlKey, metaKey, altKey } = event
    if ((key === 'Enter' || key === ' ') && ownsItsKeys(target)) return // it presses the button
    const intent = triageKeyAction(key, { typing: isTypingTarget(target), modified: ctrlKey || metaKey || altKey })
    if (!intent) return
    event.preventDefault()
    if (intent.kind === 'move') queue.move(threadId, intent.delta)
    else if (!repeat) acts[intent.kind](currentTarget) // the next row would have the key by now
  }
}
