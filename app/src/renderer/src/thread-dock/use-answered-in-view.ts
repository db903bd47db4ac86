import { type RefObject, useLayoutEffect } from 'react'

/** In px, above the message. */
const MARGIN = 12

/**
 * Whoever writes an answer wants to see what it is to. When the drafts open, they take the lower part of the room, and in a
 * long conversation the newest message often begins just there: then `messages` scrolls to it.
 */
export function useAnsweredInView(messages: RefObject<HTMLElement | null>, isAnswering: boolean): void {
  useLayoutEffect(() => {
    const newest = messages.current?.querySelector('[data-newest="true"]')
    if (!isAnswering || !messages.current || !newest) return
    const room = messages.current.getBoundingClientRect()
    const message = newest.getBoundingClientRect()
    const shown = Math.min(message.bottom, room.bottom) - Math.max(message.top, room.top)
    if (shown < Math.min(message.height, room.height / 2)) messages.current.scrollTop += message.top - room.top - MARGIN
  }, [messages, isAnswering])
}
