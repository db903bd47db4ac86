import type { ReactNode } from 'react'
import type { AgentConfig } from '#shared/views/agents.ts'
import type { CalendarEntryView, CalendarRangeView } from '#shared/views/calendar.ts'
import type { MenuAnchor } from '../../components/context-menu/menu-anchor.ts'
import { useMailRowMenu } from '../../mail-row/use-mail-row-menu.tsx'
import { useThreadModal } from '../../thread-window/use-thread-modal.tsx'
import { allEntries } from './calendar-entries.ts'

export interface EntryAccess {
  readonly open: (entry: CalendarEntryView) => void
  readonly openMenu: (entry: CalendarEntryView, at: MenuAnchor) => void
  /** To be drawn once, anywhere in the screen. */
  readonly overlays: ReactNode
}

const NO_SELECTION: ReadonlySet<string> = new Set()

/** Where an entry leads: to what it stands for, and to the menu of that. */
export function useEntryAccess(
  range: CalendarRangeView | undefined,
  agents: readonly AgentConfig[] | undefined,
  onChanged: () => void,
): EntryAccess {
  const reader = useThreadModal(onChanged)
  const newestShown = (threadId: string) =>
    range && allEntries(range).find((entry) => entry.threadId === threadId && entry.lastMessageAt)?.lastMessageAt
  const mailMenu = useMailRowMenu({
    agents,
    selection: NO_SELECTION,
    clearSelection: () => {},
    onChanged,
    newestShown: (threadId) => newestShown(threadId) ?? undefined,
  })
  const openThread = ({ threadId, title, meta }: CalendarEntryView) => {
    if (threadId !== null) reader.open({ threadId, subject: title, meta: meta ?? undefined })
  }

  return {
    open: openThread,
    openMenu(entry, at) {
      const { taskId, threadId, title, actionId } = entry
      if (taskId !== null || threadId === null) return
      const target = { threadId, subject: title, markedUnread: false, hidden: false }
      mailMenu.openFor({ ...target, undoableActionId: actionId ?? undefined }, at, () => openThread(entry))
    },
    overlays: (
      <>
        {reader.modal}
        {mailMenu.overlays}
      </>
    ),
  }
}
