import { useCallback, useState } from 'react'
import { useLatest } from './use-latest.ts'
import { useReading } from './use-reading.ts'

export type Loaded<Value> = Access<Value> &
  (
    | { readonly state: 'loading'; readonly value?: undefined }
    | { readonly state: 'failed'; readonly value?: undefined }
    | { readonly state: 'loaded'; readonly value: Value }
  )

interface Access<Value> {
  /** Why the last read failed, or ''. What was read before it stays. */
  readonly message: string
  readonly isReading: boolean
  /** Reads again. What is there stays meanwhile. */
  readonly reload: () => void
  /** For the answer of a change that gives the whole anew. It outranks every read that began before. */
  take(value: Value): void
}

/**
 * What the background process says of `subject`, such as a thread's id or a tab. Another subject begins with nothing, and
 * null is not read at all. `again` is what the same subject is read again for, such as the page's limit or a count that
 * changed. `useReading` says how questions that come together are answered.
 */
export function useLoaded<Value>(
  subject: string | null,
  read: () => Promise<Value>,
  again: string | number = '',
): Loaded<Value> {
  const [turn, setTurn] = useState(0)
  const [answer, setAnswer] = useState<Answer<Value> | null>(null)
  const request = `${turn} ${again}`
  const { forget } = useReading({
    subject,
    again: request,
    read,
    onRead: (value) => setAnswer({ subject, request, held: { value }, message: '' }),
    onFailure: (message) => setAnswer((last) => ({ subject, request, held: heldOf(last, subject), message })),
  })
  const reload = useCallback(() => setTurn((last) => last + 1), [])
  const latest = useLatest({ subject, request })
  const take = (value: Value) => {
    if (latest.current?.subject !== subject) return // the user has gone on to another
    forget()
    setAnswer({ ...latest.current, held: { value }, message: '' })
  }

  const isAnswered = answer?.subject === subject && answer.request === request
  const message = isAnswered ? answer.message : ''
  const access = { message, isReading: subject !== null && !isAnswered, reload, take }
  const held = heldOf(answer, subject)
  if (held) return { ...access, state: 'loaded', value: held.value }
  return { ...access, state: message ? 'failed' : 'loading' }
}

interface Answer<Value> {
  readonly subject: string | null
  /** Why it was read. */
  readonly request: string
  readonly held: { readonly value: Value } | null
  readonly message: string
}

function heldOf<Value>(answer: Answer<Value> | null, subject: string | null): Answer<Value>['held'] {
  return answer?.subject === subject ? answer.held : null
}
