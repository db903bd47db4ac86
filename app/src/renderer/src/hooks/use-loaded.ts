import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react'
import { ipcErrorMessage } from '../ipc-error-message.ts'

export type Loaded<Value> = Reading &
  (
    | { readonly state: 'loading' }
    | { readonly state: 'failed'; readonly message: string }
    /** `message` says why it could not be read again. As a rule it is empty. */
    | { readonly state: 'loaded'; readonly value: Value; readonly message: string }
  )

interface Reading {
  readonly isReading: boolean
  /** Reads again. What is there stays meanwhile. */
  readonly reload: () => void
}

/**
 * What the background process says of `subject`, such as a thread's id or a tab. Another subject begins with nothing, and
 * null is not read at all. `again` is what the same subject is read again for, such as the page's limit or a count that
 * changed. An answer that a newer read has overtaken is dropped, and of one subject only one read runs at a time.
 */
export function useLoaded<Value>(
  subject: string | null,
  read: () => Promise<Value>,
  again: string | number = '',
): Loaded<Value> {
  const [turn, setTurn] = useState(0)
  const reload = useCallback(() => setTurn((last) => last + 1), [])
  const request = `${turn} ${again}`
  const [answer, setAnswer] = useState<Answer<Value> | null>(null)
  const running = useRef<{ readonly subject: string; readonly outcome: Promise<unknown> } | null>(null)
  const ask = useEffectEvent(read)

  useEffect(() => {
    if (subject === null) return
    let isWanted = true
    const load = async () => {
      if (running.current?.subject === subject) await running.current.outcome
      if (!isWanted) return
      const outcome = outcomeOf(ask)
      running.current = { subject, outcome }
      const { held, message } = await outcome
      if (running.current?.outcome === outcome) running.current = null
      if (isWanted) setAnswer((last) => ({ subject, request, held: held ?? heldOf(last, subject), message }))
    }
    load()
    return () => {
      isWanted = false
    }
  }, [subject, request])

  const isAnswered = answer?.subject === subject && answer.request === request
  const reading: Reading = { isReading: subject !== null && !isAnswered, reload }
  const message = isAnswered ? answer.message : ''
  const held = heldOf(answer, subject)
  if (held) return { ...reading, state: 'loaded', value: held.value, message }
  return message ? { ...reading, state: 'failed', message } : { ...reading, state: 'loading' }
}

interface Outcome<Value> {
  readonly held: { readonly value: Value } | null
  readonly message: string
}

interface Answer<Value> extends Outcome<Value> {
  readonly subject: string
  readonly request: string
}

async function outcomeOf<Value>(read: () => Promise<Value>): Promise<Outcome<Value>> {
  try {
    return { held: { value: await read() }, message: '' }
  } catch (error) {
    return { held: null, message: ipcErrorMessage(error) }
  }
}

function heldOf<Value>(answer: Answer<Value> | null, subject: string | null): Outcome<Value>['held'] {
  return answer?.subject === subject ? answer.held : null
}
