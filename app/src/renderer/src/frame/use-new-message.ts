import { useState } from 'react'
import { ipcErrorMessage } from '../ipc-error-message.ts'
import { HAS_COMPOSER } from '../window/to-come.ts'
import { singleFlight } from './commands/single-flight.ts'

const NEW_MESSAGE_COOLDOWN_MS = 500

export interface NewMessage {
  /** Why the last one could not be started, or ''. */
  readonly failure: string
  /** Opens an empty draft in a window of its own. */
  readonly start: () => void
}

export function useNewMessage(): NewMessage {
  const [failure, setFailure] = useState('')
  const [runOnce] = useState(() => singleFlight(NEW_MESSAGE_COOLDOWN_MS))

  const open = async () => {
    setFailure('')
    try {
      const { id } = await window.tolvane.createComposeDraft({ mode: 'new' })
      await window.tolvane.popOutCompose(id)
    } catch (error) {
      setFailure(`Could not start a new message: ${ipcErrorMessage(error)}`)
    }
  }
  return { failure, start: () => void (HAS_COMPOSER && runOnce(open)) }
}
