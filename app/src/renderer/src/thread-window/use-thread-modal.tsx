import { type ReactNode, type RefObject, useCallback, useEffect, useRef, useState } from 'react'
import { rememberUpdateThread, takeUpdateThread } from '../window/resume.ts'
import { ThreadModal, type ThreadModalProps } from './ThreadModal.tsx'

export interface ThreadModalAccess {
  /** Always the same function. */
  readonly open: (thread: OpenThread) => void
  /** For the screen to place, wherever it likes. */
  readonly modal: ReactNode
}

export type OpenThread = Pick<ThreadModalProps, 'threadId' | 'subject' | 'meta'>

/**
 * The one conversation that is open over a screen:
 *
 *     const { open, modal } = useThreadModal(reload)
 *     <div {...openable(() => open({ threadId, subject }))}>…</div>
 *     {modal}
 *
 * Whoever had to leave in the middle of it, also for an update's restart, finds it open again.
 */
export function useThreadModal(onChanged?: () => void, onClosed?: () => void): ThreadModalAccess {
  const [thread, setThread] = useState<OpenThread | null>(null)
  const hasOpened = useRef(false)
  const open = useCallback((next: OpenThread) => {
    hasOpened.current = true
    rememberUpdateThread(next.threadId)
    setThread(next)
  }, [])
  useLeftThread(open, hasOpened)
  const close = () => {
    setThread(null)
    rememberUpdateThread()
    onClosed?.()
  }
  return { open, modal: thread && <ThreadModal {...thread} onClose={close} onChanged={onChanged} /> }
}

/** Unless the user has opened another by the time that it has been read. */
function useLeftThread(open: (thread: OpenThread) => void, hasOpened: RefObject<boolean>): void {
  const taken = useRef<string>(undefined) // it is handed out once, and development mounts twice
  useEffect(() => {
    taken.current ??= takeUpdateThread(window.location.hash.slice(1))
    const threadId = taken.current
    if (threadId === undefined) return
    let isOver = false
    const bringBack = async () => {
      const [first] = await window.tolvane.threadMessages(threadId)
      if (isOver || !first || hasOpened.current) return
      taken.current = undefined
      open({ threadId, subject: first.subject || 'Conversation' })
    }
    bringBack().catch(() => {}) // then the user opens it again
    return () => {
      isOver = true
    }
  }, [open, hasOpened])
}
