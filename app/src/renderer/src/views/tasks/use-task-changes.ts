import type { Undoable } from '#shared/bridge.ts'
import type { TaskRowView } from '#shared/views/tasks.ts'
import { useProblem } from '../../hooks/use-problem.ts'
import { useTaskUndo } from '../../tasks/use-task-undo.ts'

export type TaskChanges = ReturnType<typeof useTaskChanges>

/** What the user does to tasks in their rows. `onChanged` ends when the list has been read again. */
export function useTaskChanges(onChanged: () => Promise<void>) {
  const { message, clear, attempt } = useProblem()
  const { undo, ...undoBar } = useTaskUndo()

  const change = (what: string, write: () => Promise<Undoable>) =>
    attempt(async () => {
      const actionId = await write()
      if (actionId !== null) undoBar.offer({ actionId, what })
      await onChanged()
    })
  return {
    /** Why the last thing that was begun on the screen did not happen, or ''. */
    failure: message,
    dropFailure: clear,
    attempt,
    undoBar,
    complete: ({ id, title }: TaskRowView) => change(`Completed “${title}”.`, () => window.tolvane.completeTask(id)),
    setOwner: ({ id, title }: TaskRowView, owner: string | null) =>
      change(owner === null ? `Took “${title}” back.` : `Handed “${title}” to ${owner}.`, () =>
        window.tolvane.setTaskOwner(id, owner ?? undefined),
      ),
    undo: () =>
      attempt(async () => {
        const resolution = await undo()
        if (resolution?.error) throw new Error(resolution.error)
        if (resolution?.changed) await onChanged()
      }),
  }
}
