import { type RefObject, useEffect, useEffectEvent } from 'react'
import { inertBackground } from './inert-background.ts'
import { rememberOpener, returnFocus, useOpener } from './opener.ts'

/**
 * What every modal layer does while it is in the document: the rest of the window is inert, and the focus goes back to
 * where it was. `layer` is the element that stands in the body; `takeFocus` brings the focus into it.
 *
 * With a thousand rows behind, to make them inert takes longer than all else. A layer that `isDrawnFirst` doesn't wait for
 * that. It must open no other layer in its first frame.
 */
export function useModalLayer(layer: RefObject<HTMLElement | null>, takeFocus: () => void, isDrawnFirst = false): void {
  const opener = useOpener()
  const enter = useEffectEvent(takeFocus)
  useEffect(() => {
    if (!layer.current) return
    rememberOpener(layer.current, opener)
    enter()
    const cover = () => inertBackground(layer.current)
    const coverLate = () => {
      if (!layer.current?.contains(document.activeElement)) enter() // something behind has taken it meanwhile
      return cover()
    }
    const wakeBackground = isDrawnFirst ? afterNextFrame(coverLate) : cover()
    return () => {
      wakeBackground() // first: nothing inert takes the focus
      returnFocus(opener)
    }
  }, [layer, opener, isDrawnFirst])
}

/** Gives the function that ends what was begun, or keeps it from beginning. */
function afterNextFrame(begin: () => () => void): () => void {
  let end = () => {}
  let timer: ReturnType<typeof setTimeout> | undefined
  const frame = requestAnimationFrame(() => {
    timer = setTimeout(() => {
      end = begin()
    })
  })
  return () => {
    cancelAnimationFrame(frame)
    clearTimeout(timer)
    end()
  }
}
