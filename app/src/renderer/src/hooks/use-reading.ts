import { useEffect, useState } from 'react'
import { ipcErrorMessage } from '../ipc-error-message.ts'
import { useLatest } from './use-latest.ts'

export interface Reading<Value> {
  /** What is read, such as a thread's id. Null is not read at all. */
  readonly subject: string | null
  /** Another value reads the same subject again. */
  readonly again?: string | number
  readonly read: () => Promise<Value>
  readonly onRead: (value: Value) => void
  readonly onFailure: (sentence: string) => void
}

/** Always the same functions. */
export interface Reader {
  /** Reads again, and ends when the answer has been heard. */
  readonly refresh: () => Promise<void>
  /** Nothing that was asked so far is heard any more. */
  readonly forget: () => void
}

/**
 * Reads a subject, and again whenever that is asked for. One read runs at a time, and all that ask meanwhile share the next.
 * Only the last answer is heard: whoever asks after a change never gets what was so before it.
 */
export function useReading<Value>(reading: Reading<Value>): Reader {
  const latest = useLatest(reading)
  const [reader] = useState((): Reader => {
    const wanted = () => (latest.current?.subject == null ? null : latest.current)
    let running: Promise<void> | null = null
    let isAskedFor = false // both since the last read began
    let isForgotten = false

    const readAll = async () => {
      let answer: Answer | null = null
      for (let asked = wanted(); asked && isAskedFor; asked = wanted()) {
        isAskedFor = false
        isForgotten = false
        answer = await answerTo(asked)
      }
      running = null
      if (!isForgotten && answer?.subject === wanted()?.subject) answer?.tell()
    }
    return {
      async refresh() {
        if (!wanted()) return
        isAskedFor = true
        running ??= readAll()
        await running
      },
      forget() {
        isForgotten = true
      },
    }
  })
  const { subject, again } = reading
  // biome-ignore lint/correctness/useExhaustiveDependencies: these say what to read, and when again
  useEffect(() => void reader.refresh(), [subject, again, reader])
  return reader
}

interface Answer {
  readonly subject: string | null
  readonly tell: () => void
}

async function answerTo<Value>({ subject, read, onRead, onFailure }: Reading<Value>): Promise<Answer> {
  try {
    const value = await read()
    return { subject, tell: () => onRead(value) }
  } catch (error) {
    return { subject, tell: () => onFailure(ipcErrorMessage(error)) }
  }
}
