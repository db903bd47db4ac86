import { useRef, useState } from 'react'
import type { TaskDetailView } from '#shared/views/tasks.ts'
import { useAction } from '../../hooks/use-action.ts'
import { useTaskUndo } from '../use-task-undo.ts'
import type { TaskEditor } from './task-editor.ts'

/** What the workspace's buttons do: one thing at a time, and after what was typed is stored. */
export function useWorkspaceActions(editor: TaskEditor) {
  const { running, failure, run } = useAction<'act'>()
  const { undo, ...undoBar } = useTaskUndo()
  const [notice, setNotice] = useState('')
  const ended = useRef<Promise<unknown>>(Promise.resolve())
  const act = (work: () => Promise<unknown>) => {
    setNotice('')
    ended.current = Promise.all([ended.current, run('act', work)]) // a press that comes too early ends at once
  }

  return {
    isBusy: running !== null,
    /** Why the last one failed, or ''. */
    failure,
    notice,
    undoBar,
    save: () =>
      act(async () => {
        const result = await editor.save()
        if (result !== 'failed') setNotice(result === 'written' ? 'Task saved.' : 'Everything is already saved.')
      }),
    addNote: () => act(() => editor.addNote()),
    /** As the button said when it was pressed. */
    setDone: (isDone: boolean, { id, title }: TaskDetailView) =>
      act(async () => {
        if ((await editor.save()) === 'failed') return
        const actionId = await (isDone ? window.tolvane.completeTask(id) : window.tolvane.reopenTask(id))
        if (actionId !== null) undoBar.offer({ actionId, what: `${isDone ? 'Completed' : 'Reopened'} “${title}”.` })
        await editor.changed()
      }),
    undo: () =>
      act(async () => {
        const resolution = await undo()
        if (resolution?.error) throw new Error(resolution.error)
        await editor.changed()
      }),
    /** To what takes the workspace's place. */
    goOn: (open: (task: TaskDetailView) => void) =>
      act(async () => {
        const isSaved = (await editor.save()) !== 'failed'
        if (isSaved && editor.state.task) open(editor.state.task)
      }),
    async mayClose(): Promise<boolean> {
      await ended.current
      return (await editor.save()) !== 'failed' || !editor.isChanged
    },
  }
}
