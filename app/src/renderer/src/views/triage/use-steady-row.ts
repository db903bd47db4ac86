import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'

/**
 * The queue is read again while somebody works in it, and notes come and go above it. Whatever that moves, the row with the
 * focus stays where it is in the window, or else the one under the pointer, or else the uppermost: a click must hit what it
 * was aimed at. `rows` matches what a row stands in. Where the page can't be scrolled so far, it gets room at its end, and the
 * style sheet leaves `--room-above` the list.
 */
export function useSteadyRow(screen: RefObject<HTMLElement | null>, rows: string): void {
  const settle = useRef(() => {})
  useEffect(() => {
    const element = screen.current
    const scroller = element && scrollerOf(element)
    if (!scroller) return
    const keeper = rowKeeper(element, scroller, rows)
    settle.current = keeper.settle
    let width = element.clientWidth
    const observer = new ResizeObserver(() => {
      const isSameWindow = width === element.clientWidth // in another one nothing is where it was
      width = element.clientWidth
      if (isSameWindow) keeper.settle()
      else keeper.hold()
    })
    observer.observe(element)
    scroller.addEventListener('scroll', keeper.follow)
    scroller.addEventListener('focusin', keeper.hold)
    scroller.addEventListener('pointerover', keeper.hold)
    return () => {
      observer.disconnect()
      scroller.removeEventListener('scroll', keeper.follow)
      scroller.removeEventListener('focusin', keeper.hold)
      scroller.removeEventListener('pointerover', keeper.hold)
      settle.current = () => {}
    }
  }, [screen, rows])
  useLayoutEffect(() => settle.current())
}

function rowKeeper(element: HTMLElement, scroller: Element, rows: string) {
  /** Both in what scrolls, so that scrolling alone is no change. */
  let held: { readonly row: Element; readonly top: number; readonly scrollTop: number } | null = null
  let roomAbove = 0
  let hasRoomBelow = false

  const offsetOf = (part: Element) =>
    part.getBoundingClientRect().top - scroller.getBoundingClientRect().top + scroller.scrollTop
  const isInView = (row: Element) => {
    const [{ top, bottom }, view] = [row.getBoundingClientRect(), scroller.getBoundingClientRect()]
    return bottom > view.top && top < view.bottom
  }
  const uppermost = () => {
    const { left, width, top } = scroller.getBoundingClientRect()
    return document.elementFromPoint(left + width / 2, top + 1)?.closest(rows)
  }
  const hold = () => {
    const focused = element.contains(document.activeElement) ? document.activeElement?.closest(rows) : null
    const row = focused && isInView(focused) ? focused : (element.querySelector(`${rows}:hover`) ?? uppermost())
    held = row ? { row, top: offsetOf(row), scrollTop: scroller.scrollTop } : null
  }

  /** Also above the top and below the end of the page. Room that is no longer needed goes, without moving anything. */
  const scrollTo = (wanted: number) => {
    const above = Math.max(0, roomAbove - wanted)
    const top = wanted + above - roomAbove
    roomAbove = above
    hasRoomBelow = top > 0
    element.style.setProperty('--room-above', `${above}px`)
    element.style.minHeight = hasRoomBelow ? `${top + scroller.clientHeight - offsetOf(element)}px` : ''
    scroller.scrollTop = top
  }
  const settle = () => {
    const hasRoom = roomAbove > 0 || hasRoomBelow
    if (hasRoom && !element.querySelector(rows)) scrollTo(roomAbove) // to the top: another list will come
    else if (held?.row.isConnected) {
      const moved = offsetOf(held.row) - held.top
      const isCutShort = scroller.scrollTop < held.scrollTop && isAtEnd(scroller) // by a page that is shorter now
      if (moved !== 0) scrollTo(moved + (isCutShort ? held.scrollTop : scroller.scrollTop))
    }
    hold()
  }
  const follow = () => {
    if (roomAbove > 0 || hasRoomBelow) scrollTo(scroller.scrollTop)
    hold()
  }
  return { hold, settle, follow }
}

function isAtEnd({ scrollTop, clientHeight, scrollHeight }: Element): boolean {
  return scrollTop + clientHeight >= scrollHeight - 1
}

function scrollerOf(element: Element): Element | null {
  for (let at = element.parentElement; at; at = at.parentElement) {
    if (/auto|scroll/.test(getComputedStyle(at).overflowY)) return at
  }
  return null
}
