import { type Ref, useState } from 'react'
import type { ActivityItem } from '#shared/views/activity.ts'
import type { Verdict } from '#shared/views/values.ts'
import { Button } from '../../../components/Button.tsx'
import { firstClick } from '../../../components/first-click.ts'
import { formatWhen } from '../../../components/format-when.ts'
import { FeedbackNote, type FeedbackNoteProps } from '../../../rows/cells/FeedbackNote.tsx'
import { TableRow } from '../../../rows/Table.tsx'
import { useFocusReturn } from '../../../rows/use-focus-return.ts'
import { percent } from '../agent-words.ts'
import type { AgentDetails, AgentRunners } from '../use-agent-details.ts'
import './ActivityRow.css'

export interface ActivityRowProps {
  readonly ref: Ref<HTMLDivElement>
  readonly action: ActivityItem
  readonly last: boolean
  readonly runners: AgentRunners
}

/** Something that the agent did, for the user to judge or to take back. */
export function ActivityRow({ ref, action, last, runners: { busy, act } }: ActivityRowProps) {
  const { id, summary, undoneAt, verdict, reversible, noteBecomesRule } = action
  const [isNoteOpen, setIsNoteOpen] = useState(false)
  const [good, wrong, undo] = [`good ${id}`, `wrong ${id}`, `undo ${id}`]
  const common = { disabled: busy !== null, focusableWhenDisabled: true }
  const judge = (key: string, given: Verdict, note?: string) =>
    act(key, () => window.tolvane.recordFeedback(id, given, note), withAction(action, { verdict: given }))
  const takeBack = () =>
    act(undo, () => window.tolvane.undoAction(id), withAction(action, { undoneAt: new Date().toISOString() }))
  const submit = async (note: string) => {
    if (await judge(wrong, 'wrong', note || undefined)) setIsNoteOpen(false)
  }
  return (
    <TableRow ref={ref} tabIndex={-1} className="agent-action" last={last}>
      <div className="agent-action__text">
        <p className="selectable" dir="auto">
          {summary}
        </p>
        <p className="agent-action__meta">{metaOf(action)}</p>
      </div>
      {!undoneAt && (
        <div className="agent-action__controls">
          <Button {...common} disabled={common.disabled || verdict === 'good'} onClick={() => judge(good, 'good')}>
            {busy === good ? 'Saving…' : 'Good call'}
          </Button>
          <Button {...common} onClick={firstClick(() => setIsNoteOpen(!isNoteOpen))}>
            Wrong
          </Button>
          {reversible && (
            <Button {...common} onClick={takeBack}>
              {busy === undo ? 'Undoing…' : 'Undo'}
            </Button>
          )}
        </div>
      )}
      {isNoteOpen && (
        <WrongNote
          saving={busy === wrong}
          disabled={busy !== null}
          becomesRule={noteBecomesRule}
          onSubmit={submit}
          onCancel={() => setIsNoteOpen(false)}
        />
      )}
    </TableRow>
  )
}

/** When it goes, the focus is back on the button that opened it. */
function WrongNote(props: FeedbackNoteProps) {
  return (
    <div ref={useFocusReturn()} className="agent-action__note">
      <FeedbackNote {...props} />
    </div>
  )
}

/** Also when the agent has done so much since that the action is no longer among the latest. */
function withAction(action: ActivityItem, change: Partial<ActivityItem>) {
  return ({ actions, ...details }: AgentDetails): AgentDetails => {
    const changed = { ...action, ...change }
    const place = actions.findIndex(({ id }) => id === action.id)
    return { ...details, actions: place < 0 ? [...actions, changed] : actions.with(place, changed) }
  }
}

function metaOf({ createdAt, confidence, undoneAt, verdict }: ActivityItem): string {
  return [
    formatWhen(createdAt),
    confidence !== undefined && `${percent(confidence)} confidence`,
    undoneAt && `Reversed ${formatWhen(undoneAt)}`,
    verdict && `you marked this ${verdict === 'good' ? 'good call' : 'wrong'}`,
  ]
    .filter(Boolean)
    .join(' · ')
}
