import { type RefObject, type UIEvent, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import type { ConversationState } from '../conversation/conversation.ts'

/** Nearer to the end than this, in px, the reader means to see what comes. */
const NEAR = 40

export interface LogEnd {
  readonly log: RefObject<HTMLDivElement | null>
  /** Something came below what is being read. */
  readonly hasNews: boolean
  readonly show: () => void
  readonly onScroll: (event: UIEvent<HTMLElement>) => void
}

/** Follows the end of the log while the reader is there, and moves nothing while they read further up. */
export function useLogEnd({ turns, asking, problem }: ConversationState): LogEnd {
  const log = useRef<HTMLDivElement>(null)
  const isFollowing = useRef(true)
  const lastTop = useRef(0)
  const newestId = useRef<string>(undefined) // the number of turns has its limit, and then stays the same
  const [hasNews, setHasNews] = useState(false)

  const show = () => {
    isFollowing.current = true
    setHasNews(false)
    scrollToEnd(log.current)
  }
  /** What stands there before the first question is read from its beginning. */
  const follow = useEffectEvent(() => {
    if (isFollowing.current && (turns.length > 0 || asking)) scrollToEnd(log.current)
  })
  useLayoutEffect(() => {
    const hasGrown = turns.at(-1)?.id !== newestId.current
    newestId.current = turns.at(-1)?.id
    if (!isFollowing.current && (hasGrown || asking)) setHasNews(true)
  }, [turns, asking])
  // biome-ignore lint/correctness/useExhaustiveDependencies: what makes the log longer
  useLayoutEffect(() => follow(), [turns, asking, problem])
  useEffect(() => {
    if (!log.current) return
    const sizes = new ResizeObserver(() => follow())
    sizes.observe(log.current)
    return () => sizes.disconnect()
  }, [])
  const onScroll = ({ currentTarget: { scrollHeight, scrollTop, clientHeight } }: UIEvent<HTMLElement>) => {
    const isAtEnd = scrollHeight - scrollTop - clientHeight < NEAR
    const hasGoneUp = scrollTop < lastTop.current // else the log has only become lower, such as by a longer question
    lastTop.current = scrollTop
    if (isAtEnd || hasGoneUp) isFollowing.current = isAtEnd
    if (isAtEnd) setHasNews(false)
  }
  return { log, hasNews, show, onScroll }
}

function scrollToEnd(log: HTMLElement | null): void {
  if (log) log.scrollTop = log.scrollHeight
}
