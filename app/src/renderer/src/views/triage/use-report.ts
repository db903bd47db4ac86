import { useState } from 'react'
import { ipcErrorMessage } from '../../ipc-error-message.ts'

/** How the last thing ended that was done for the queue as a whole. */
export interface Report {
  readonly error: string
  readonly notice: string
  /** What the work gives is the notice, what it throws the error. Never rejects. */
  readonly during: (work: () => Promise<string>) => Promise<void>
}

export function useReport(): Report {
  const [{ error, notice }, setReport] = useState({ error: '', notice: '' })
  return {
    error,
    notice,
    async during(work) {
      setReport({ error: '', notice: '' })
      try {
        const said = await work()
        setReport((last) => ({ ...last, notice: said || last.notice }))
      } catch (failure) {
        setReport((last) => ({ ...last, error: ipcErrorMessage(failure) }))
      }
    },
  }
}
