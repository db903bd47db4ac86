import { type RefObject, useLayoutEffect } from 'react'

/** With the caret in the last line, the field stops a little before its end. */
const LAST_LINE = 24

/** Whoever types at the end of a long text still sees the end when the field gets lower, such as for a note below it. */
export function useEndInView(field: RefObject<HTMLTextAreaElement | null>): void {
  useLayoutEffect(() => {
    const input = field.current
    if (!input) return
    let height = input.clientHeight
    const observer = new ResizeObserver(() => {
      const showedEnd = input.scrollTop + height >= input.scrollHeight - LAST_LINE
      if (showedEnd && input.clientHeight < height) input.scrollTop = input.scrollHeight
      height = input.clientHeight
    })
    observer.observe(input)
    return () => observer.disconnect()
  }, [field])
}
