import { useRef, useState } from 'react'
import { ipcErrorMessage } from '../ipc-error-message.ts'

export interface Action<Name extends string> {
  /** What is running, for the button that says so. */
  readonly running: Name | null
  /** Why the last one failed, else empty. It goes when the next one begins. */
  readonly failure: string
  /** Does nothing while another runs, so that a double click acts once. */
  readonly run: (name: Name, work: () => Promise<unknown>) => Promise<void>
}

/**
 * One action of the user at a time:
 *
 *     const { running, failure, run } = useAction<'close' | 'snooze'>()
 *     <Button disabled={running !== null} onClick={() => run('close', () => window.tolvane.completeThread(id))}>
 */
export function useAction<Name extends string>(): Action<Name> {
  const [running, setRunning] = useState<Name | null>(null)
  const [failure, setFailure] = useState('')
  const isBusy = useRef(false) // known at once, not only when the screen is drawn again
  const run = async (name: Name, work: () => Promise<unknown>) => {
    if (isBusy.current) return
    isBusy.current = true
    setRunning(name)
    setFailure('')
    try {
      await work()
    } catch (error) {
      setFailure(ipcErrorMessage(error))
    } finally {
      isBusy.current = false
      setRunning(null)
    }
  }
  return { running, failure, run }
}
