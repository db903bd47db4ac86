import { type RefObject, useEffect, useEffectEvent, useRef } from 'react'
import type { InboxState } from './inbox-state.ts'
import { searchedEverywhere, type Update } from './list-transitions.ts'
import { listShown } from './reader-transitions.ts'

export interface SearchRequests {
  readonly searchRequest?: MailSearchRequest
  /** The request has been taken, and doesn't come again. */
  readonly onSearchTaken?: () => void
  /** Each new number asks once for the focus in the search field. */
  readonly searchFocusRequest?: number
  readonly onSearchFocusHandled?: () => void
}

export interface MailSearchRequest {
  readonly query: string
  readonly key: number
}

/** Does what another part of the window asks of the search field. Returns the field's ref. */
export function useSearchRequests(
  props: SearchRequests,
  pane: InboxState['pane'],
  update: Update,
): RefObject<HTMLInputElement | null> {
  const { searchRequest, searchFocusRequest } = props
  const field = useRef<HTMLInputElement>(null)
  const handled = useRef<number>(undefined)
  const tell = useEffectEvent((what: 'onSearchTaken' | 'onSearchFocusHandled') => props[what]?.())

  useEffect(() => {
    if (!searchRequest) return
    update(searchedEverywhere(searchRequest.query))
    tell('onSearchTaken')
  }, [searchRequest, update])

  useEffect(() => {
    if (searchFocusRequest === undefined || searchFocusRequest === handled.current) return
    if (pane !== 'list') return update(listShown) // the field has to show first
    handled.current = searchFocusRequest
    field.current?.focus()
    field.current?.select()
    tell('onSearchFocusHandled')
  }, [searchFocusRequest, pane, update])
  return field
}
