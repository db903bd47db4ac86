import { type RefObject, useEffectEvent, useLayoutEffect, useState } from 'react'
import { type AnchoredChatBox, placeChatAtRow, sameChatBox } from './place-chat-at-row.ts'

/**
 * Where a panel stands beside its row. That is known before the panel is painted for the first time, and it follows
 * whatever scrolls or changes its size. Null until then. A panel whose row has left the page keeps its place, and
 * `onRowGone` decides what becomes of it.
 */
export function useBoxAtRow(
  row: Element | undefined,
  panel: RefObject<HTMLElement | null>,
  onRowGone: () => void,
): AnchoredChatBox | null {
  const [box, setBox] = useState<AnchoredChatBox | null>(null)
  const place = useEffectEvent(() => {
    if (!panel.current) return
    if (!row?.isConnected) {
      setBox((last) => (last?.connector ? { ...last, connector: undefined } : last))
      return onRowGone()
    }
    const { offsetWidth: width, offsetHeight: height } = panel.current // not its box, which the entrance shrinks
    const next = placeChatAtRow(
      row.getBoundingClientRect(),
      { width, height },
      { width: innerWidth, height: innerHeight },
    )
    setBox((last) => (sameChatBox(last, next) ? last : next))
  })

  useLayoutEffect(() => place()) // whenever it is drawn: with other words it may have another height
  useLayoutEffect(() => {
    if (!row || !panel.current) return
    let frame = 0
    const follow = () => {
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(() => place())
    }
    const sizes = new ResizeObserver(follow)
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
