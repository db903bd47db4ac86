import { addSeparator, type MenuAction, type MenuItem, trimTrailing } from '../../components/menu/menu-items.ts'
import { countSuffix } from '../../components/plural.ts'

/** The clicked task, as its menu sees it. */
export interface TaskMenuTarget {
  readonly id: string
  readonly title: string
  /** Null: it belongs to no mail. */
  readonly threadId: string | null
  /** Null: the user. */
  readonly owner: string | null
  readonly dueAt: string | null
  readonly done: boolean
  /** To undo it removes the task. */
  readonly createdByActionId: string | null
}

/** What each screen makes of its rows. */
export type TaskRowTarget = TaskMenuTarget

export interface TaskMenuContext {
  /** How many tasks the menu acts on. */
  readonly count: number
  /** Something that was begun in this menu is not finished. */
  readonly busy: boolean
}

export interface TaskMenuActions {
  readonly openThread: () => void
  readonly complete: () => void
  readonly handOver: () => void
  readonly takeBack: () => void
  readonly clearDue: () => void
  readonly remove: (actionId: string) => void
}

/** The menu of every row that stands for a task. What is finished can only be read and removed. */
export function buildTaskMenu(
  { threadId, owner, dueAt, done, createdByActionId }: TaskMenuTarget,
  { count, busy }: TaskMenuContext,
  actions: TaskMenuActions,
): readonly MenuItem[] {
  const isMany = count > 1
  const items: MenuItem[] = []
  const add = (id: string, label: string, run: () => void, more: Partial<MenuAction> = {}) =>
    items.push({ kind: 'item', id, label, disabled: busy, run, ...more })
  const forOne = (reason: string) => (isMany ? { disabled: true, note: reason } : {})
  const tasks = countSuffix(count, 'task')

  if (threadId !== null) {
    const reading = { hint: 'o', disabled: false, ...forOne('Reading opens one thread at a time.') }
    add('open-thread', 'Read the thread it came from', actions.openThread, reading)
  }
  if (!done) {
    addSeparator(items, 'sep-state')
    add('complete', `Mark${tasks} done`, actions.complete)
    addSeparator(items, 'sep-owner')
    items.push({ kind: 'label', id: 'label-owner', text: 'Owner' })
    const handOver = owner === null ? 'Hand it to someone…' : `Reassign from ${owner}…`
    add('hand-over', handOver, actions.handOver, forOne('Handing over asks for one name, for one task.'))
    if (owner !== null) add('take-back', isMany ? `Take${tasks} back` : 'Take it back', actions.takeBack)
    if (dueAt !== null) {
      addSeparator(items, 'sep-due')
      add('clear-due', isMany ? `Clear the dates on${tasks}` : 'Clear the due date', actions.clearDue)
    }
  }
  if (createdByActionId !== null) {
    addSeparator(items, 'sep-remove')
    add('remove', isMany ? `Remove${tasks}` : 'Remove the task', () => actions.remove(createdByActionId), {
      danger: true,
      note: 'Deletes it. Undoing the action that created it.',
    })
  }
  return trimTrailing(items)
}
