import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import { roomCloser } from './room-closer.ts'
import { rowKeeper } from './row-keeper.ts'

/** Whoever aims at a row rests that long. To look where it is with each move would make scrolling slow. */
const RESTING_MS = 50

const WORK = ['keydown', 'pointermove', 'pointerdown', 'wheel']
const LISTENING = { capture: true, passive: true }

/**
 * A list is read again while somebody works in it, and notes come and go above it. Whatever that moves, the row under the
 * pointer stays where it is in the window, or the one with the focus while the user works by keys, or else the uppermost: a
 * click must hit what it was aimed at. When that row goes, the next one comes to its place. `rows` matches a row. Where the page
 * can't be scrolled so far, the style sheet leaves `--room-above` and `--room-below` the list. `roomCloser` says how long.
 * A column is a list beside others.
 */
export function useSteadyRow(screen: RefObject<HTMLElement | null>, rows: string, { isColumn = false } = {}): void {
  const settle = useRef(() => {})
  useEffect(() => {
    const element = screen.current
    const scroller = element && scrollerOf(element)
    if (!scroller) return
    const keeper = rowKeeper(element, scroller, rows, isColumn)
    const closer = roomCloser(keeper)
    settle.current = keeper.settle

    let timer: ReturnType<typeof setTimeout> | undefined
    const holdSoon = () => {
      clearTimeout(timer)
      timer = setTimeout(keeper.settle, RESTING_MS) // what has moved until then moves back first
    }
    const focus = ({ target, relatedTarget }: FocusEvent) => {
      keeper.focus(target as Element)
      if ((target as Element).closest(rows)) holdSoon()
      else keeper.settle() // at once: what a press opens above the rows must not be moved out of sight
      const isMovedByKey = relatedTarget && (target as Element).matches(`${rows}:focus-visible`)
      if (isMovedByKey) closer.close() // then the pointer aims at nothing
    }
    const work = ({ type }: Event) => {
      if (keeper.workBy(type === 'keydown' ? 'keys' : 'pointer')) holdSoon()
    }
    let width = element.clientWidth
    const observer = new ResizeObserver(() => {
      const isSameWindow = width === element.clientWidth // in another one nothing is where it was
      width = element.clientWidth
      if (isSameWindow) keeper.settle()
      else keeper.hold()
    })
    observer.observe(element)
    scroller.addEventListener('scrollend', keeper.follow)
    scroller.addEventListener('focusin', focus)
    scroller.addEventListener('pointerover', holdSoon)
    for (const type of WORK) addEventListener(type, work, LISTENING)
    return () => {
      clearTimeout(timer)
      closer.end()
      observer.disconnect()
      scroller.removeEventListener('scrollend', keeper.follow)
      scroller.removeEventListener('focusin', focus)
      scroller.removeEventListener('pointerover', holdSoon)
      for (const type of WORK) removeEventListener(type, work, LISTENING)
      settle.current = () => {}
    }
  }, [screen, rows, isColumn])
  useLayoutEffect(() => settle.current())
}

function scrollerOf(element: Element): HTMLElement | null {
  for (let at = element.parentElement; at; at = at.parentElement) {
    if (/auto|scroll/.test(getComputedStyle(at).overflowY)) return at
  }
  return null
}
