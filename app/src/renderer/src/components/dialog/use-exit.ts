import { type AnimationEvent, useEffect, useEffectEvent, useRef, useState } from 'react'

export interface Exit {
  readonly isClosing: boolean
  begin(): void
  /** For the element whose animation ends the exit. */
  readonly onAnimationEnd: (event: AnimationEvent) => void
}

/**
 * Lets a layer play its exit before its owner hears, once, that it has closed. `animation` is the name of the exit in the
 * style sheet; `limitMs` ends it where no animation runs.
 */
export function useExit(animation: string, limitMs: number, onClosed: () => void): Exit {
  const [isClosing, setIsClosing] = useState(false)
  const isOver = useRef(false)
  const end = () => {
    if (isOver.current) return
    isOver.current = true
    onClosed()
  }
  const endAfterLimit = useEffectEvent(end)
  useEffect(() => {
    if (!isClosing) return
    const limit = setTimeout(() => endAfterLimit(), limitMs)
    return () => clearTimeout(limit)
  }, [isClosing, limitMs])
  return {
    isClosing,
    begin: () => setIsClosing(true),
    // The end of the entrance can still arrive after the exit has begun, and children play animations of their own.
    onAnimationEnd: (event) => {
      if (event.target === event.currentTarget && event.animationName === animation) end()
    },
  }
}
