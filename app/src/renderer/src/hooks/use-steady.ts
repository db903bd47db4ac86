import { useLayoutEffect, useRef, useState } from 'react'

/**
 * One object for as long as the component is there, whose functions do what the last drawn ones do. For what a thousand
 * memoised rows ask of their screen: with other functions each time, all of them would be drawn anew.
 */
export function useSteady<Functions extends object>(functions: Functions): Functions {
  const latest = useRef(functions)
  useLayoutEffect(() => {
    latest.current = functions
  })
  const [steady] = useState(() => {
    const names = Object.keys(functions) as (keyof Functions)[]
    return Object.fromEntries(names.map((name) => [name, (...args: unknown[]) => call(latest.current[name], args)]))
  })
  return steady as Functions
}

function call(given: unknown, args: readonly unknown[]): unknown {
  return (given as (...args: readonly unknown[]) => unknown)(...args)
}
