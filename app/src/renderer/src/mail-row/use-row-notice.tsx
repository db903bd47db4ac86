import { type ReactNode, useState } from 'react'
import type { MailAgent } from '../agents/drafting-words.ts'
import type { MenuAnchor } from '../components/context-menu/menu-anchor.ts'
import { ipcErrorMessage } from '../ipc-error-message.ts'
import type { RowRunOutcome } from '../rows/row-menu/run-row-actions.ts'
import type { RowMenu } from '../rows/row-menu/use-row-menu.tsx'
import { askAgent, workingOn } from './agent-work.ts'
import { MailAttachedNotice, type MailAttachedNoticeProps } from './MailAttachedNotice.tsx'
import type { MailRowTarget } from './mail-menu.ts'

/** A row on which a menu was opened. */
export interface MailRowPlace {
  readonly target: MailRowTarget
  readonly at: MenuAnchor
}

export interface RowNotice {
  /** Lets an agent work on the thread, and says how it goes. `onReview` opens what the Drafter has written. */
  readonly askAgentHere: (place: MailRowPlace, agent: MailAgent, onReview: () => void) => Promise<void>
  /** What came of a change, with a way back. */
  readonly tell: (place: MailRowPlace, label: string, outcome: RowRunOutcome, wayBack?: WayBack) => void
  /** What failed is being tried again. */
  readonly dropFailure: () => void
  /** Closes one that offers to take that back. */
  readonly closeUndo: (actionId: string) => void
  readonly overlay: ReactNode
}

interface WayBack extends Pick<MailAttachedNoticeProps, 'actionLabel' | 'actionTone'> {
  readonly done: string
}

const REVIEW = { actionLabel: 'Review draft', actionTone: 'primary' } as const
const UNDO: WayBack = { actionLabel: 'Undo', done: 'Reversed' }
export const REMOVE_TASK: WayBack = { actionLabel: 'Remove task', actionTone: 'danger', done: 'Task removed' }

interface Notice extends Omit<MailAttachedNoticeProps, 'onDismiss'> {
  /** What it offers to take back. */
  readonly actionId?: string
}

/** What a screen's menu has to say beside a row. There is one notice: the next takes its place, on whatever row. */
export function useRowNotice(runner: RowMenu): RowNotice {
  const [notice, setNotice] = useState<Notice | null>(null)
  const close = () => setNotice(null)

  const reverse = (told: Notice, actionId: string, done: string) =>
    runner.busyWhile(
      async () => {
        try {
          await runner.takeBack([actionId])
          setNotice({ ...told, state: 'success', message: done })
        } catch (error) {
          setNotice({ ...told, state: 'error', message: `Could not reverse this action: ${ipcErrorMessage(error)}` })
        }
      },
      { note: 'Reversing…', feedback: 'caller' },
    )

  return {
    askAgentHere({ target: { threadId, subject }, at }, agent, onReview) {
      const about = { at, subject, agent, label: agent }
      const review = () => {
        focusRow(at) // first: what opens gives the focus back to where it was
        close()
        onReview()
      }
      setNotice({ ...about, state: 'working', startedAt: Date.now() })
      return runner.busyWhile(
        async () => {
          const result = await askAgent(agent, threadId)
          setNotice({ ...about, ...result, ...(agent === 'drafter' && { ...REVIEW, onAction: review }) })
        },
        { note: workingOn(agent, 1, 1), agent, feedback: 'caller' },
      )
    },
    tell({ target: { subject }, at }, label, { state, text, undo: [actionId] }, { done, ...button } = UNDO) {
      const told = { at, subject, label, state, message: text }
      if (actionId === undefined) setNotice(told)
      else setNotice({ ...told, ...button, actionId, onAction: () => reverse(told, actionId, done) })
    },
    dropFailure: () => setNotice((last) => (last?.state === 'error' ? null : last)),
    closeUndo: (actionId) => setNotice((last) => (last?.actionId === actionId ? null : last)),
    overlay: notice && <MailAttachedNotice {...notice} onDismiss={close} />,
  }
}

function focusRow({ element }: MenuAnchor): void {
  if (element instanceof HTMLElement) element.focus({ preventScroll: true })
}
