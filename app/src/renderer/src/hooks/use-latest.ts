import { type RefObject, useLayoutEffect, useRef } from 'react'

/** The value as it was last drawn, for what ends much later than it began. Null once the component has gone. */
export function useLatest<Value>(value: Value): RefObject<Value | null> {
  const latest = useRef<Value | null>(null)
  useLayoutEffect(() => {
    latest.current = value
    return () => {
      latest.current = null
    }
  })
  return latest
}
