import { useEffect, useState } from 'react'
import { ipcErrorMessage } from '../../../ipc-error-message.ts'
import { joined } from './joined.ts'
import { useLatest } from './use-latest.ts'

export interface Reading<Value> {
  /** What is read. With another it is read again; null is not read at all. */
  readonly subject: string | null
  readonly read: () => Promise<Value>
  readonly onRead: (value: Value) => void
  readonly onFailure: (sentence: string) => void
}

/** Hears nothing of a subject that has changed meanwhile. Returns what reads again, and ends when that has been heard. */
export function useReading<Value>(reading: Reading<Value>): () => Promise<void> {
  const latest = useLatest(reading)
  const [refresh] = useState(() =>
    joined(async () => {
      const asked = latest.current
      if (!asked || asked.subject === null) return
      const tell = await asked.read().then(
        (value) => () => asked.onRead(value),
        (error) => () => asked.onFailure(ipcErrorMessage(error)),
      )
      if (latest.current?.subject === asked.subject) tell()
    }),
  )
  // biome-ignore lint/correctness/useExhaustiveDependencies: another subject is what to read for
  useEffect(() => void refresh(), [reading.subject, refresh])
  return refresh
}
