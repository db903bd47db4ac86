import { type RefObject, useEffect, useRef } from 'react'
import type { ComposeDraftView } from '#shared/views/compose.ts'
import { isUnseen } from '../thread/shown-messages.ts'

/**
 * An agent answers the newest mail, which may have come while the user was reading. Nobody is to send an answer to what they
 * have not seen. `onUnseen` is told once of each such message: it may have been deleted since.
 */
export function useUnseenSources(
  drafts: readonly ComposeDraftView[] | null,
  messages: RefObject<HTMLElement | null>,
  onUnseen: () => void,
): void {
  const told = useRef(new Set<string>())
  useEffect(() => {
    const answered = drafts?.flatMap(({ sourceMessageId }) => sourceMessageId ?? []) ?? []
    const unseen = answered.filter((id) => !told.current.has(id) && isUnseen(messages.current, id))
    for (const id of unseen) told.current.add(id)
    if (unseen.length > 0) onUnseen()
  }, [drafts, messages, onUnseen])
}
