import { type RefObject, useEffect, useState } from 'react'

/** In px. At the lower edge of a long conversation there may be the head of its newest message, and no word of that. */
const LEAST_SHOWN = 60

/** The newest message, while the user can see it or a part of it: a long conversation opens far above. */
export function useNewestInView(scroller: RefObject<HTMLElement | null>): string | undefined {
  const [messageId, setMessageId] = useState<string>()
  useEffect(() => {
    const root = scroller.current
    if (!root) return
    const look = (sightings: IntersectionObserverEntry[]) => {
      const seen = sightings.findLast(({ isIntersecting }) => isIntersecting)
      setMessageId(seen?.target.closest<HTMLElement>('[data-message-id]')?.dataset.messageId)
    }
    const sight = new IntersectionObserver(look, { root, rootMargin: `0px 0px -${LEAST_SHOWN}px` })
    // The messages come later than the reader, and go when it shows another thread.
    const follow = () => {
      const newest = root.querySelector('[data-newest="true"]')
      if (newest) sight.observe(newest)
    }
    const arrivals = new MutationObserver(follow)
    arrivals.observe(root, { childList: true, subtree: true })
    follow()
    return () => {
      arrivals.disconnect()
      sight.disconnect()
    }
  }, [scroller])
  return messageId
}
