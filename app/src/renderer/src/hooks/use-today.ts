import { localDay } from '@tolvane/core/days.ts'
import { useEffect, useState } from 'react'
import type { LocalDay } from '#shared/views/values.ts'

const LOOK_EVERY_MS = 60_000 // a timer until midnight would sleep as long as the machine does

/** The day that it is here. At midnight nothing is written, and yet a task becomes overdue. */
export function useToday(): LocalDay {
  const [today, setToday] = useState(() => localDay(new Date()))
  useEffect(() => {
    const timer = setInterval(() => setToday(localDay(new Date())), LOOK_EVERY_MS)
    return () => clearInterval(timer)
  }, [])
  return today
}
