import { useState } from 'react'
import { ipcErrorMessage } from '../ipc-error-message.ts'
import { singleFlight } from './single-flight.ts'

export interface Action<Name extends string> {
  /** What is running, for the button that says so. */
  readonly running: Name | null
  /** Why the last one failed, else empty. It goes when the next one begins. */
  readonly failure: string
  readonly dropFailure: () => void
  /** Does nothing while another runs, so that a double click acts once. */
  readonly run: (name: Name, work: () => Promise<unknown>) => Promise<void>
}

/**
 * One action of the user at a time:
 *
 *     const { running, failure, run } = useAction<'close' | 'snooze'>()
 *     <Button disabled={running !== null} onClick={() => run('close', () => window.tolvane.completeThread(id))}>
 *
 * After each it rests for `cooldownMs`.
 */
export function useAction<Name extends string>(cooldownMs = 0): Action<Name> {
  const [running, setRunning] = useState<Name | null>(null)
  const [failure, setFailure] = useState('')
  const [runOnce] = useState(() => singleFlight(cooldownMs))
  const carryOut = async (name: Name, work: () => Promise<unknown>) => {
    setRunning(name)
    setFailure('')
    try {
      await work()
    } catch (error) {
      setFailure(ipcErrorMessage(error))
    } finally {
      setRunning(null)
    }
  }
  const run = async (name: Name, work: () => Promise<unknown>) => {
    let end: Promise<void> | undefined
    runOnce(() => {
      end = carryOut(name, work)
      return end
    })
    await end
  }
  return { running, failure, dropFailure: () => setFailure(''), run }
}
