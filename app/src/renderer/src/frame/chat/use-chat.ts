import { useState } from 'react'
import type { TaskReturn } from '../../tasks/workspace/use-task-workspace.tsx'
import type { ChatFocusRequest } from '../../window/chat-focus-request.ts'

/** The views from which the user can ask about a task. */
export type TaskView = 'tasks' | 'cal'

export interface Chat {
  readonly isOpen: boolean
  readonly request: ChatFocusRequest | undefined
  readonly setOpen: (isOpen: boolean) => void
  readonly askAboutThread: (threadId: string, subject: string) => void
  readonly askAboutTask: (view: TaskView, request: ChatFocusRequest) => void
  /** The task to which the user returns in this view. */
  readonly returnTo: (view: TaskView) => TaskReturn | undefined
  readonly dropReturn: () => void
}

/** The assistant's chat as views open it. Closing a chat about a task leads back to the task. */
export function useChat(): Chat {
  const [isOpen, setIsOpen] = useState(false)
  const [asked, setAsked] = useState<{ readonly request: ChatFocusRequest; readonly from?: TaskView }>()
  const [taskReturn, setTaskReturn] = useState<TaskReturn & { readonly view: TaskView }>()

  const ask = (request: ChatFocusRequest, from?: TaskView) => {
    setAsked({ request, from })
    setIsOpen(true)
  }
  const setOpen = (willBeOpen: boolean) => {
    setIsOpen(willBeOpen)
    if (willBeOpen || !asked?.from || !asked.request.taskId) return
    setTaskReturn({ id: asked.request.taskId, key: Date.now(), view: asked.from })
    setAsked(undefined)
  }
  return {
    isOpen,
    request: asked?.request,
    setOpen,
    askAboutThread: (threadId, subject) =>
      ask({ key: `${threadId}:${Date.now()}`, threadId, subject, initialQuestion: '' }),
    askAboutTask: (view, request) => ask(request, view),
    returnTo: (view) => (taskReturn?.view === view ? taskReturn : undefined),
    dropReturn: () => setTaskReturn(undefined),
  }
}
