/*
 * Leads from a calendar entry to what lies behind it, and gathers everything this draws into one
 * node. An entry with a task goes to the task workspace and the task menu, one without goes to its
 * conversation and the mail menu, and one with neither opens nothing. Both menus look facts up in
 * the entries of the current range, so they follow when it is read again.
 */
import { Fragment, type ReactNode, useMemo, useState } from 'react'
import type { CalendarEntryView, CalendarRangeView } from '#shared/views/calendar.ts'
import type { MenuAnchor } from '../../components/context-menu/menu-anchor.ts'
import { useMailRowMenu } from '../../mail-row/use-mail-row-menu.tsx'
import type { TaskRowTarget } from '../../tasks/row-menu/task-menu.ts'
import { useTaskRowMenu } from '../../tasks/row-menu/use-task-row-menu.tsx'
import { type TaskWorkspaceOptions, useTaskWorkspace } from '../../tasks/workspace/use-task-workspace.tsx'
import { allEntries } from './calendar-entries.ts'

export interface EntryAccess {
  readonly open: (entry: CalendarEntryView) => void
  readonly openMenu: (entry: CalendarEntryView, at: MenuAnchor) => void
  /** To be drawn once, anywhere in the screen. */
  readonly overlays: ReactNode
}

/** There are no ticks here: each menu acts on its own card. */
const NO_SELECTION = { selection: new Set<string>(), clearSelection: () => {} }

/** Where an entry leads: to its task or its conversation, and to the menu of that. */
export function useEntryAccess(range: CalendarRangeView | undefined, options: TaskWorkspaceOptions): EntryAccess {
  const { agents, onChanged } = options
  const entries = useMemo(() => (range ? allEntries(range) : []), [range])
  const task = useTaskWorkspace(options)
  const taskMenu = useTaskRowMenu({
    ...NO_SELECTION,
    knownOwners: useMemo(() => ownersOf(entries), [entries]),
    // Null both when the task is not in the range and when its entry has no action.
    actionIdFor: (taskId) => entries.find((entry) => entry.taskId === taskId)?.actionId ?? null,
    onChanged,
  })
  const mailMenu = useMailRowMenu({
    ...NO_SELECTION,
    agents,
    onChanged,
    // Entries of the same conversation that have no message time are passed over.
    newestShown: (threadId) =>
      entries.find((entry) => entry.threadId === threadId && entry.lastMessageAt !== null)?.lastMessageAt ?? undefined,
  })

  // Until a menu has been asked for, the mail overlays lie on top.
  const [lastMenu, setLastMenu] = useState<'task' | 'mail'>('mail')

  const openThread = ({ threadId, title, meta }: CalendarEntryView) => {
    if (threadId !== null) task.openThread({ threadId, subject: title, meta: meta ?? undefined })
  }
  /** Both say in the same place what came of them. The last one lies on top. */
  const menus = [
    <Fragment key="task">{taskMenu.overlays}</Fragment>,
    <Fragment key="mail">{mailMenu.overlays}</Fragment>,
  ]
  return {
    open: (entry) => (entry.taskId === null ? openThread(entry) : task.open(entry.taskId)),
    openMenu(entry, at) {
      const { taskId, threadId, title: subject, actionId } = entry
      // Given to both menus. For a task without a conversation it does nothing.
      const read = () => openThread(entry)
      // This may turn the two fragments round. Their keys stay the same, so React moves them and
      // keeps the state inside.
      setLastMenu(taskId === null ? 'mail' : 'task')
      if (taskId !== null) return taskMenu.openFor(taskTarget(entry, taskId), at, read)
      if (threadId === null) return
      const undoableActionId = actionId ?? undefined
      mailMenu.openFor({ threadId, subject, markedUnread: false, hidden: false, undoableActionId }, at, read)
    },
    overlays: (
      <>
        {task.overlays}
        {lastMenu === 'task' ? menus.toReversed() : menus}
      </>
    ),
  }
}

/**
 * The id comes separately because the caller has already ruled out null, and because `entry.id`
 * belongs to the card and not to the task.
 */
function taskTarget(entry: CalendarEntryView, id: string): TaskRowTarget {
  const { title, threadId, owner, dueAt, completedAt, actionId } = entry
  return { id, title, threadId, owner, dueAt, done: completedAt !== null, createdByActionId: actionId }
}

function ownersOf(entries: readonly CalendarEntryView[]): readonly string[] {
  // A missing owner becomes an empty list, which flatMap drops: Bo, null, Ana, Bo gives Ana, Bo.
  return [...new Set(entries.flatMap(({ owner }) => owner ?? []))].sort()
}
