import { type RefCallback, useEffect, useLayoutEffect, useState } from 'react'
import { focusStops } from '../components/dialog/focus-stops.ts'
import { isShown } from '../components/is-shown.ts'

/** Always the same object. */
export interface RowFocus {
  /** For the `ref` of the row's element, which must be able to take the focus. */
  readonly row: (id: string) => RefCallback<HTMLElement>
  /** To the row so many places further down, or to the last one on the way. */
  readonly move: (fromId: string, delta: number) => void
}

export interface RowFocusOptions {
  /** Gives what gets the focus when no row is left. */
  readonly home?: () => HTMLElement | null | undefined
  /** Lead to the rows from the sidebar, where whoever has chosen the view there still is. */
  readonly letters?: string
}

/** The row at that place of the list, or the one nearest to it. */
export function triageFocusId(rowIds: readonly string[], requestedIndex: number): string | undefined {
  return rowIds[Math.min(Math.max(requestedIndex, 0), rowIds.length - 1)]
}

/**
 * For a list that is worked by keys: `rowIds` are its rows as they are drawn, from top to bottom. When the focus falls to the
 * page, since what had it is gone, the row now at that place gets it. A floating bar is one Shift+Tab away from every row,
 * and Tab leads back. The first options stay in use.
 */
export function useRowFocus(rowIds: readonly string[], options: RowFocusOptions = {}): RowFocus {
  const [list] = useState(() => focusInRows(options))
  useLayoutEffect(() => list.draw(rowIds), [list, rowIds])
  useEffect(() => list.watch(), [list])
  return list
}

function focusInRows({ home, letters = '' }: RowFocusOptions) {
  const elements = new Map<string, HTMLElement>()
  let drawn: readonly string[] = []
  let place = 0 // of the row that had the focus last
  let timer: ReturnType<typeof setTimeout> | undefined

  /** What has the focus, or had it last. Null before there was any, and undefined when the user has left it. */
  let focused: Element | null | undefined = null
  /** The user has scrolled on from there. */
  let isOutOfSight = false

  const elementAt = (index: number) => elements.get(triageFocusId(drawn, index) ?? '')
  const isOnPage = () => document.activeElement === null || document.activeElement === document.body
  const bringBack = () => {
    if (!isOnPage()) return
    if (focused && canHaveFocus(focused)) focused = undefined // a click beside everything: no letter is meant for a row
    if (focused === undefined) return
    const next = elementAt(place) ?? (focused && home?.()) // before anything had the focus, rows may still be on their way
    const isWatched = focused !== null && !isOutOfSight // else the view has just opened, or the user looks at other rows
    next?.focus({ preventScroll: true })
    if (isWatched && next?.matches(':focus-visible')) bringIntoView(next)
  }
  const bringIntoView = (element: HTMLElement) => {
    element.scrollIntoView({ block: 'nearest' })
    lookForFocused() // the row may be gone before the browser tells of the end of this
  }
  /** Whoever opened a layer puts the focus back by itself, when the layer has gone. */
  const look = () => {
    if (!isOnPage()) return
    clearTimeout(timer)
    timer = setTimeout(bringBack)
  }
  const lookForFocused = () => {
    if (!focused?.isConnected) return
    const { top, bottom } = focused.getBoundingClientRect()
    isOutOfSight = bottom < 0 || top > window.innerHeight
  }
  const note = ({ target }: FocusEvent) => {
    focused = target as Element
    lookForFocused()
    const index = drawn.findIndex((id) => elements.get(id)?.contains(target as Node))
    if (index >= 0) place = index
  }
  const tab = (event: KeyboardEvent) => {
    if (event.key !== 'Tab' || event.defaultPrevented) return
    const bar = document.querySelector<HTMLElement>('.bulk-bar')
    const stops = bar ? focusStops(bar) : []
    const target = event.target as HTMLElement
    const isRow = target === elementAt(place)
    const next = event.shiftKey ? isRow && stops.at(-1) : stops.at(-1) === target && elementAt(place)
    if (!next) return
    event.preventDefault()
    next.focus()
  }
  const comeFromSidebar = (event: KeyboardEvent) => {
    const { key, target, ctrlKey, metaKey, altKey, defaultPrevented } = event
    if (key.length !== 1 || !letters.includes(key.toLowerCase())) return
    if (defaultPrevented || ctrlKey || metaKey || altKey) return
    if (!(target as Element).matches('.app-sidebar :is(button, [role="button"]):not([role="menu"] *)')) return
    const row = elementAt(place)
    if (!row) return
    event.preventDefault()
    row.focus({ preventScroll: true })
    bringIntoView(row)
  }

  return {
    row: (id: string) => (element: HTMLElement | null) => {
      if (!element) return
      elements.set(id, element)
      return () => {
        if (elements.get(id) === element) elements.delete(id)
      }
    },
    move(fromId: string, delta: number) {
      const element = elementAt(drawn.indexOf(fromId) + delta)
      element?.focus({ preventScroll: true })
      if (element) bringIntoView(element)
    },
    draw(rowIds: readonly string[]) {
      const present = new Set(rowIds)
      const next = drawn.slice(place).find((id) => present.has(id)) // itself, or who stood behind it
      if (next !== undefined) place = rowIds.indexOf(next)
      else place = drawn.length === 0 ? 0 : Math.max(0, rowIds.length - 1)
      drawn = rowIds
      look()
    },
    watch() {
      const observer = new MutationObserver(look) // nothing tells when what has the focus leaves the page
      observer.observe(document.body, { childList: true, subtree: true, attributeFilter: ['inert'] })
      document.addEventListener('focusin', note)
      document.addEventListener('focusout', look)
      document.addEventListener('keydown', tab)
      document.addEventListener('keydown', comeFromSidebar)
      document.addEventListener('scrollend', lookForFocused, true)
      look()
      return () => {
        clearTimeout(timer)
        observer.disconnect()
        document.removeEventListener('focusin', note)
        document.removeEventListener('focusout', look)
        document.removeEventListener('keydown', tab)
        document.removeEventListener('keydown', comeFromSidebar)
        document.removeEventListener('scrollend', lookForFocused, true)
      }
    },
  }
}

function canHaveFocus(element: Element): boolean {
  return element.isConnected && isShown(element) && !element.matches(':disabled') && !element.closest('[inert]')
}
