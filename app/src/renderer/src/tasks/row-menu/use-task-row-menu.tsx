import { type ReactNode, useRef, useState } from 'react'
import type { Undoable } from '#shared/bridge.ts'
import type { MenuAnchor } from '../../components/context-menu/menu-anchor.ts'
import { plural } from '../../components/plural.ts'
import type { Describe } from '../../rows/row-menu/run-row-actions.ts'
import { useRowMenu } from '../../rows/row-menu/use-row-menu.tsx'
import { OwnerForm } from '../../task-forms/OwnerForm.tsx'
import { useShortWay } from '../use-short-way.ts'
import { buildTaskMenu, type TaskRowTarget } from './task-menu.ts'

export interface TaskRowMenuOptions {
  /** Who has tasks already, for the form that hands one over. */
  readonly knownOwners: readonly string[]
  /** The ticked tasks, in the order in which the menu takes them. */
  readonly selection: ReadonlySet<string>
  readonly clearSelection: () => void
  /** The journal's entry that created the task, or null. */
  readonly actionIdFor: (taskId: string) => string | null
  /** Reads the rows again. */
  readonly onChanged: () => void
}

export interface TaskRowMenu {
  /** `onOpenThread` is the screen's way to read where the task comes from. */
  readonly openFor: (target: TaskRowTarget, at: MenuAnchor, onOpenThread: () => void) => void
  /** To be drawn once, anywhere in the screen. */
  readonly overlays: ReactNode
  readonly busy: boolean
}

/** The menu of every row that stands for a task, and all that comes of it. A screen has one for all its rows. */
export function useTaskRowMenu(options: TaskRowMenuOptions): TaskRowMenu {
  const { knownOwners, selection, clearSelection, actionIdFor, onChanged } = options
  const runner = useRowMenu({ onChanged, label: 'Actions on this task' })
  const feedback = useRef<HTMLDivElement>(null)
  useShortWay(feedback, runner.feedbackVisible)
  const [handedOver, setHandedOver] = useState<TaskRowTarget | null>(null)

  const openFor: TaskRowMenu['openFor'] = (target, at, onOpenThread) => {
    const isSelected = selection.size > 1 && selection.has(target.id)
    const taskIds = isSelected ? [...selection] : [target.id]
    const untick = () => {
      if (taskIds.length > 1) clearSelection()
    }
    const changeAll = async (change: (id: string) => Promise<Undoable>, describe: Describe) => {
      await runner.run(taskIds, change, describe)
      untick()
    }
    /** There is no way back: to undo the creation is what deletes a task. */
    const remove = () =>
      runner.busyWhile(async () => {
        const actionIds = taskIds.map(actionIdFor).filter((actionId) => actionId !== null)
        for (const actionId of actionIds) await window.tolvane.undoAction(actionId)
        untick()
        runner.report(actionIds.length === 1 ? 'Removed the task' : `Removed ${plural(actionIds.length, 'task')}`)
      })

    const items = buildTaskMenu(
      target,
      { count: taskIds.length, busy: runner.busy },
      {
        openThread: onOpenThread,
        complete: () => changeAll(window.tolvane.completeTask, (count) => `Marked ${plural(count, 'task')} done`),
        handOver: () => setHandedOver(target),
        takeBack: () =>
          changeAll(
            (id) => window.tolvane.setTaskOwner(id),
            (count) => `Took ${plural(count, 'task')} back`,
          ),
        clearDue: () =>
          changeAll(
            (id) => window.tolvane.setTaskDue(id),
            (count) => `Cleared the due date on ${plural(count, 'task')}`,
          ),
        remove,
      },
    )
    runner.open(at, items)
  }
  const handOver = ({ id }: TaskRowTarget, owner?: string) => {
    setHandedOver(null)
    runner.run(
      [id],
      () => window.tolvane.setTaskOwner(id, owner),
      () => (owner ? `Handed it to ${owner}` : 'Took it back'),
    )
  }

  return {
    openFor,
    busy: runner.busy,
    overlays: (
      <>
        <div ref={feedback}>{runner.overlays}</div>
        {handedOver && (
          <OwnerForm
            title={handedOver.title}
            owner={handedOver.owner}
            known={knownOwners}
            onSubmit={(owner) => handOver(handedOver, owner)}
            onClose={() => setHandedOver(null)}
          />
        )}
      </>
    ),
  }
}
