import { type RefObject, useLayoutEffect, useRef } from 'react'
import { ROW_HEIGHT } from '../list/visible-rows.ts'
import type { ConversationList } from '../state/inbox-state.ts'

/**
 * New mail comes in above the rest. Whoever has scrolled down, or `isChoosing` rows, goes on seeing the same rows at the same
 * place; else the list shows at its top what has come.
 */
export function useSteadyRows(
  element: RefObject<HTMLElement | null>,
  list: ConversationList | undefined,
  isChoosing: boolean,
): void {
  const last = useRef(list)
  useLayoutEffect(() => {
    const before = last.current
    last.current = list
    if (!element.current || !list || !before || !isReadAgain(list, before)) return
    const { scrollTop } = element.current
    const first = before.rows[Math.floor(scrollTop / ROW_HEIGHT)]
    if (!first || (scrollTop < ROW_HEIGHT && !isChoosing)) return
    // Not where the row itself is now: an answer may have taken its conversation to the top.
    const newer = ({ rows }: ConversationList) => rows.filter((row) => row.receivedAt > first.receivedAt).length
    element.current.scrollTop = scrollTop + (newer(list) - newer(before)) * ROW_HEIGHT
  }, [element, list, isChoosing])
}

function isReadAgain({ query }: ConversationList, before: ConversationList): boolean {
  return query.sort === 'date_desc' && JSON.stringify(query) === JSON.stringify(before.query)
}
