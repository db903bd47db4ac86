import { type RefObject, useLayoutEffect, useRef } from 'react'
import type { MailboxQueryView } from '#shared/views/mailbox.ts'

interface Place {
  readonly shown: string
  readonly top: number
}

/**
 * Opens each folder where the user left it, and the list where it was when the reader closes, unless that leaves the mail
 * read last out of sight. Another search, filter, order or page in the same folder begins at the top, also one that was there
 * before.
 */
export function useListPlace(
  list: RefObject<HTMLElement | null>,
  query: MailboxQueryView | undefined,
  isHidden: boolean,
): void {
  const places = useRef(new Map<string, Place>())
  const folder = query?.locationId
  const shown = JSON.stringify(query)
  useLayoutEffect(() => {
    const element = list.current
    if (!element || folder === undefined || isHidden) return // hidden, it has no place
    const left = places.current.get(folder)
    element.scrollTop = left?.shown === shown ? left.top : 0
    if (left?.shown === shown) element.querySelector('[data-selected=true]')?.scrollIntoView({ block: 'nearest' })
    const note = () => places.current.set(folder, { shown, top: element.scrollTop })
    note()
    element.addEventListener('scroll', note)
    return () => element.removeEventListener('scroll', note)
  }, [list, folder, shown, isHidden])
}
