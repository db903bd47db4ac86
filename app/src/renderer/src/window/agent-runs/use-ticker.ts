import { useEffect, useState } from 'react'

/** The time in milliseconds, which goes on only while `running`. */
export function useTicker(running: boolean, everyMs = 1000): number {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    if (!running) return
    const tick = () => setNow(Date.now())
    tick()
    const timer = setInterval(tick, everyMs)
    return () => clearInterval(timer)
  }, [running, everyMs])
  return now
}
