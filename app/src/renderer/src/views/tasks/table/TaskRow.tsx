import { type MouseEvent, memo } from 'react'
import type { TaskRowView } from '#shared/views/tasks.ts'
import { Button, pressOnce } from '../../../components/Button.tsx'
import { type MenuAnchor, menuable } from '../../../components/context-menu/menu-anchor.ts'
import { Pill } from '../../../components/Pill.tsx'
import { useAction } from '../../../hooks/use-action.ts'
import { TableRow } from '../../../rows/Table.tsx'
import type { RowFocus } from '../../../rows/use-row-focus.ts'
import { DueCell } from './DueCell.tsx'
import { OwnerCell } from './OwnerCell.tsx'
import { StatusChip } from './StatusChip.tsx'
import './TaskRow.css'

/** What rows ask of the screen. The same object for as long as it is there. */
export interface TaskRowActions extends Pick<RowFocus, 'row'> {
  readonly open: (task: TaskRowView) => void
  readonly openSource: (task: TaskRowView) => void
  readonly openMenu: (task: TaskRowView, at: MenuAnchor) => void
  /** These end when the list has been read again. They give false when nothing was written. */
  readonly complete: (task: TaskRowView) => Promise<boolean>
  readonly setOwner: (task: TaskRowView, owner: string | null) => Promise<boolean>
}

export interface TaskRowProps {
  readonly task: TaskRowView
  readonly last: boolean
  readonly on: TaskRowActions
}

/** One task of the list. Drawn again only when something about it has changed: there may be a thousand. */
export const TaskRow = memo(function TaskRow({ task, last, on }: TaskRowProps) {
  const { running, run } = useAction<'done' | 'owner'>()
  const isBusy = running !== null
  const isDone = task.completedAt !== null
  const complete = (event: MouseEvent<HTMLButtonElement>) => {
    if (event.detail === 0) goOn(event.currentTarget)
    run('done', () => on.complete(task))
  }
  const setOwner = async (owner: string | null) => {
    let isWritten = false
    await run('owner', async () => {
      isWritten = await on.setOwner(task, owner)
    })
    return isWritten
  }
  return (
    <TableRow
      ref={on.row(task.id)}
      {...menuable((at) => on.openMenu(task, at))}
      className="task-row"
      data-busy={isBusy}
      data-done={isDone}
      last={last}
    >
      <button type="button" className="task-row__title" onClick={() => on.open(task)} onKeyDown={pressOnce}>
        <span className="task-row__name">
          {task.safety && <Pill tone="decision">safety</Pill>}
          <strong dir="auto">{task.title}</strong>
        </span>
        {task.details && (
          <span className="task-row__details" dir="auto">
            {task.details}
          </span>
        )}
      </button>
      <Source task={task} onOpen={() => on.openSource(task)} />
      <OwnerCell owner={task.owner} isDone={isDone} onChange={setOwner} />
      <DueCell task={task} />
      <div className="task-row__status">
        <span className="screen-reader-only">Status: </span>
        <StatusChip status={task.status} />
      </div>
      <div className="task-row__actions">
        {!isDone && (
          <Button disabled={isBusy} focusableWhenDisabled onClick={complete}>
            {running === 'done' ? '…' : 'Done'}
          </Button>
        )}
      </div>
    </TableRow>
  )
})

function Source({ task, onOpen }: { readonly task: TaskRowView; readonly onOpen: () => void }) {
  const { threadId, threadSubject, from, title } = task
  if (threadId === null) return <span className="task-row__tag">personal</span>
  return (
    <button
      type="button"
      className="task-row__source"
      title={threadSubject ?? 'Read source message'}
      aria-label={`Read the source message for ${title}`}
      onClick={onOpen}
      onKeyDown={pressOnce}
    >
      <span className="task-row__tag">email</span> <bdi>{from ?? threadSubject ?? 'Read source'}</bdi> ↗
    </button>
  )
}

/** To the next "Done", at once: whoever works the list off by keys need not wait until this row has gone. */
function goOn(pressed: HTMLElement): void {
  const list = pressed.closest('[role=list]')
  const buttons = [...(list?.querySelectorAll<HTMLElement>('.task-row__actions > :not([aria-disabled])') ?? [])]
  const place = buttons.indexOf(pressed)
  const next = buttons[place + 1] ?? buttons[place - 1]
  next?.focus()
}
