import { useState } from 'react'
import { failureMessage, ipcErrorMessage } from '../ipc-error-message.ts'

export interface Problem {
  /** Why the latest action failed, or ''. */
  readonly message: string
  readonly clear: () => void
  readonly attempt: Attempt
}

/**
 * Does what the user asks for, and answers whether it went well. `notDone` says what could not be done, where the refusal
 * itself doesn't.
 */
export type Attempt = (work: () => Promise<unknown>, notDone?: string) => Promise<boolean>

/** The one line for all that goes wrong in a card, or in the whole screen. */
export function useProblem(): Problem {
  const [message, setMessage] = useState('')
  const attempt: Attempt = async (work, notDone) => {
    setMessage('')
    try {
      await work()
      return true
    } catch (error) {
      setMessage(notDone ? failureMessage(notDone, error) : ipcErrorMessage(error))
      return false
    }
  }
  return { message, clear: () => setMessage(''), attempt }
}
