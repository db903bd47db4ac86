import type { IsoTime } from '#shared/views/values.ts'
import type { ReplyMode } from '../window/commands/active-thread.ts'

/** The time of the newest message on screen. The list may not have found it yet. */
export function newestShown(thread: HTMLElement | null): IsoTime | undefined {
  return thread?.querySelector<HTMLTimeElement>('[data-newest="true"] time')?.dateTime
}

/** Whether mail has come since the thread was read, as that message has. False while nothing has been read yet. */
export function isUnseen(thread: HTMLElement | null, messageId: string): boolean {
  const shown = [...(thread?.querySelectorAll<HTMLElement>('[data-message-id]') ?? [])]
  return shown.length > 0 && shown.every(({ dataset }) => dataset.messageId !== messageId)
}

/**
 * The message that an answer is to, or that is forwarded: the newest on screen. A list shows the thread by the message
 * `listedId`; there the user's own later mail doesn't count for an answer, for whoever has forwarded a mail still answers the
 * mail.
 */
export function answeredMessage(thread: HTMLElement | null, mode: ReplyMode, listedId?: string): string | undefined {
  const shown = [...(thread?.querySelectorAll<HTMLElement>('[data-message-id]') ?? [])]
  const isAnswered = ({ dataset }: HTMLElement) =>
    mode === 'forward' || listedId === undefined || dataset.messageId === listedId || dataset.mine !== 'true'
  return shown.findLast(isAnswered)?.dataset.messageId ?? listedId // nothing has been read yet
}
