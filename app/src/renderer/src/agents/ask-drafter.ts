import { ipcErrorMessage } from '../ipc-error-message.ts'
import { sendWindowEvent } from '../window/window-events.ts'

/** Has the Drafter write a reply to one thread. Gives why there is none, or ''. */
export async function refusalOfDrafter(threadId: string): Promise<string> {
  try {
    const { drafted, error } = await window.tolvane.draftReply(threadId)
    sendWindowEvent('tolvane:agent-failure-change')
    if (error) return error
    return drafted > 0 ? '' : 'The Drafter could not produce a usable reply draft. Try again.'
  } catch (error) {
    return ipcErrorMessage(error)
  }
}
