import { UndoBar, type UndoBarProps } from '../components/notes/UndoBar.tsx'
import { useFocusReturn } from '../rows/use-focus-return.ts'
import { useShortWay } from './use-short-way.ts'
import type { TaskUndo } from './use-task-undo.ts'

export interface TaskUndoBarProps extends Pick<TaskUndo, 'offered' | 'isRunning'> {
  readonly onUndo: () => void
}

/** The way back from the last change of a screen, also for whoever works by keys. */
export function TaskUndoBar({ offered, isRunning, onUndo }: TaskUndoBarProps) {
  return offered && <Bar key={offered.actionId} what={offered.what} busy={isRunning} onUndo={onUndo} />
}

function Bar(props: UndoBarProps) {
  const bar = useFocusReturn()
  useShortWay(bar)
  return (
    <div ref={bar} className="task-undo-bar">
      <UndoBar {...props} />
    </div>
  )
}
