/** What the bridge writes before the handler's sentence: the channel, then the error's type, once or more often. */
const INVOKE_PREFIX = /^Error invoking remote method '[^']*': (?:[A-Za-z]*Error(?: \[[A-Z\d_]+\])?: )*/
const FALLBACK = 'Something went wrong. Try again.'

/** The sentence that a failed call of the background process has for the user. */
export function ipcErrorMessage(error: unknown): string {
  return rawMessage(error).replace(INVOKE_PREFIX, '').trim() || FALLBACK
}

/** What could not be done, and why. */
export function failureMessage(action: string, failure: unknown): string {
  return `${action}: ${ipcErrorMessage(failure)}`
}

function rawMessage(error: unknown): string {
  if (typeof error !== 'object' || error === null) return String(error)
  return 'message' in error && typeof error.message === 'string' ? error.message : ''
}
