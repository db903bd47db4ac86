import { ipcErrorMessage } from '../../ipc-error-message.ts'

/** What could not be done, and why. */
export function setupFailure(action: string, failure: unknown): string {
  return `${action}: ${ipcErrorMessage(failure)}`
}
