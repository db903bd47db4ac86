import { type RefObject, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { type AnchoredChatBox, type ChatRect, placeChatAtRow, sameChatBox } from './place-chat-at-row.ts'

export interface PanelAtRow {
  /** Null for a panel that stands elsewhere: nobody places it then. */
  readonly row: Element | null | undefined
  readonly panel: RefObject<HTMLElement | null>
  /** In px. A panel that would have to be lower has no place. */
  readonly leastHeight?: number
  /** Its row has left the page, or there is no place beside it. */
  readonly onNoPlace: () => void
}

/**
 * Where a panel stands beside its row. That is known before the panel is painted for the first time, and it follows
 * whatever scrolls or changes its size. Null until then. A panel whose row has left the page keeps its place, and
 * `onNoPlace` decides what becomes of it.
 */
export function useBoxAtRow({ row, panel, leastHeight = 0, onNoPlace }: PanelAtRow): AnchoredChatBox | null {
  const [box, setBox] = useState<AnchoredChatBox | null>(null)
  const place = useEffectEvent(() => {
    if (!panel.current || row === null) return
    if (!row?.isConnected) {
      setBox((last) => (last?.connector ? { ...last, connector: undefined } : last))
      return onNoPlace()
    }
    const { offsetWidth: width, offsetHeight: height } = panel.current // not its box, which the entrance shrinks
    const next = placeChatAtRow(shownPart(row), { width, height }, { width: innerWidth, height: innerHeight })
    if (next.maxHeight < leastHeight) return onNoPlace()
    setBox((last) => (sameChatBox(last, next) ? last : next))
  })

  const drawn = useRef(box)
  useLayoutEffect(() => {
    const isPlacedNow = drawn.current !== box
    drawn.current = box
    if (!isPlacedNow) place() // drawn for another reason: with other words it may have another height
  })
  useLayoutEffect(() => {
    if (!row || !panel.current) return
    let frame = 0
    const placeNow = () => flushSync(() => place()) // in the same frame, or it would tremble behind its row
    const follow = () => {
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(placeNow)
    }
    const sizes = new ResizeObserver(placeNow)
    for (const element of [panel.current, row]) sizes.observe(element)
    window.addEventListener('resize', follow)
    window.addEventListener('scroll', follow, true) // of any list
    return () => {
      cancelAnimationFrame(frame)
      sizes.disconnect()
      window.removeEventListener('resize', follow)
      window.removeEventListener('scroll', follow, true)
    }
  }, [row, panel])
  return box
}

/** Of the row, within the window: once it is scrolled away, its panel rests at the edge. */
function shownPart(row: Element): ChatRect {
  const { left, right, width, top: rowTop, bottom: rowBottom } = row.getBoundingClientRect()
  const [top, bottom] = [rowTop, rowBottom].map((edge) => Math.max(0, Math.min(edge, innerHeight))) as [number, number]
  return { left, right, width, top, bottom, height: bottom - top }
}
