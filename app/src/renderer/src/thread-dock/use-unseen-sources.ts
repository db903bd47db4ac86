import { type RefObject, useEffect, useRef } from 'react'
import type { ComposeDraftView } from '#shared/views/compose.ts'
import { isAsWritten } from '../compose/use-overtaken.ts'
import { isUnseen } from '../thread/shown-messages.ts'

/**
 * An agent answers the newest mail, which may have come while the user was reading. Nobody is to send an answer to what they
 * have not seen, so `onUnseen` is told, but once of each message: it may have been deleted since. It is also told when an
 * agent's draft has gone: the user may have answered elsewhere, and the thread then shows why.
 */
export function useUnseenSources(
  drafts: readonly ComposeDraftView[] | null,
  messages: RefObject<HTMLElement | null>,
  onUnseen: () => void,
): void {
  const told = useRef(new Set<string>())
  const last = useRef(drafts)
  useEffect(() => {
    const answered = drafts?.flatMap(({ sourceMessageId }) => sourceMessageId ?? []) ?? []
    const unseen = answered.filter((id) => !told.current.has(id) && isUnseen(messages.current, id))
    for (const id of unseen) told.current.add(id)
    const isWithdrawn = last.current?.some((draft) => isAsWritten(draft) && !drafts?.some(({ id }) => id === draft.id))
    last.current = drafts
    if (unseen.length > 0 || isWithdrawn) onUnseen()
  }, [drafts, messages, onUnseen])
}
