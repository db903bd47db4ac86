import { useState } from 'react'
import type { ChatSummaryView } from '#shared/views/chat.ts'
import type { TaskReturn } from '../../tasks/workspace/use-task-workspace.tsx'
import type { ChatFocusRequest } from '../../window/chat-focus-request.ts'
import type { RowChat } from '../../window/row-chat.ts'
import type { ViewId } from '../../window/view-ids.ts'

/** The views from which the user can ask about a task. */
export type TaskView = 'tasks' | 'cal'

/** A conversation in a panel. Another key is another panel, also for the same conversation. */
export type ShownChat = Pick<ChatFocusRequest, 'key' | 'threadId'> & Partial<ChatFocusRequest>

export interface Chat {
  readonly isOpen: boolean
  /** What the dock shows, or showed last. */
  readonly docked: ShownChat
  /** What stands beside a row of the view. It goes with the view. As long as it is there, the dock is out of sight. */
  readonly atRow: (ShownChat & RowChat) | null
  readonly setOpen: (isOpen: boolean) => void
  /** Without a summary it is the conversation about nothing in particular. */
  readonly pick: (summary?: ChatSummaryView) => void
  readonly askAboutThread: (threadId: string, subject: string) => void
  readonly askAboutTask: (view: TaskView, request: ChatFocusRequest) => void
  /** In the place of the one that stands there. */
  readonly openAtRow: (chat: RowChat) => void
  readonly closeAtRow: () => void
  /** What stood beside a row takes the dock, whatever was there. */
  readonly dock: () => void
  /** The task to which the user returns in this view. */
  readonly returnTo: (view: TaskView) => TaskReturn | undefined
  readonly dropReturn: () => void
}

interface Panels extends Pick<Chat, 'isOpen' | 'docked' | 'atRow'> {
  readonly view: ViewId
  /** Where the user was when they asked about a task. */
  readonly origin?: { readonly taskId: string; readonly view: TaskView }
}

const GENERAL: ShownChat = { key: 'general', threadId: null }

/** The chats of the window: one in its corner, and one beside a row. Closing a chat about a task leads back to the task. */
export function useChat(view: ViewId): Chat {
  const [panels, setPanels] = useState<Panels>({ isOpen: false, docked: GENERAL, atRow: null, view })
  const [taskReturn, setTaskReturn] = useState<TaskReturn & { readonly view: TaskView }>()
  if (panels.view !== view) setPanels({ ...panels, atRow: null, view })

  const change = (next: Partial<Panels>) => setPanels((last) => ({ ...last, ...next }))
  const ask = (next: ShownChat, from?: Panels['origin']) =>
    change({ isOpen: true, docked: next, origin: from, atRow: null })
  const { isOpen, docked, atRow, origin } = panels
  return {
    isOpen,
    docked,
    atRow,
    setOpen(willBeOpen) {
      const { key, threadId, taskId, subject } = docked // the question that was suggested has had its time
      // Asked for again, it has the caret again: to whoever works by keys, the corner of the window is far away.
      if (willBeOpen) return ask({ key: keyFor(threadId), threadId, taskId, subject }, origin)
      change({ isOpen: false, docked: { key, threadId, taskId, subject }, origin: undefined })
      if (origin) setTaskReturn({ id: origin.taskId, key: Date.now(), view: origin.view })
    },
    pick(summary) {
      if (!summary) return change({ docked: GENERAL })
      const { threadId = null, taskId, subject } = summary
      change({ docked: { key: `${taskId} ${threadId}`, threadId, taskId, subject: subject || '(no subject)' } })
    },
    askAboutThread: (threadId, subject) => ask({ key: keyFor(threadId), threadId, subject }),
    askAboutTask: (from, request) => ask(request, request.taskId ? { taskId: request.taskId, view: from } : undefined),
    openAtRow: (chat) => change({ atRow: { ...chat, key: keyFor(chat.threadId) } }),
    closeAtRow: () => change({ atRow: null }),
    dock: () =>
      setPanels((last) => {
        if (!last.atRow) return last
        const { at, ...chat } = last.atRow
        return { ...last, isOpen: true, docked: chat, atRow: null, origin: undefined }
      }),
    returnTo: (where) => (taskReturn?.view === where ? taskReturn : undefined),
    dropReturn: () => setTaskReturn(undefined),
  }
}

function keyFor(threadId: string | null): string {
  return `${threadId}:${Date.now()}`
}
