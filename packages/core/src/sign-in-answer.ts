import { NoAnswerError } from './mail-errors.ts'
import { type Answer, answerOf } from './provider-requests.ts'

/** What sign-in services say in a bad moment, with whatever status. The grant is as good as before. */
const PASSING = ['server_error', 'temporarily_unavailable', 'internal_failure', 'rate_limit_exceeded']

/** What a sign-in service answered, be it a refusal. Fails when it had no time to look at the request. */
export async function signInAnswerOf<Body>(response: Response): Answer<Body> {
  const { status } = response
  if (status === 429 || status >= 500) throw Object.assign(new Error(`status ${status}`), { status })
  const body = await answerOf<Body & { readonly error?: unknown }>(response)
  const error = String(body?.error)
  if (PASSING.includes(error)) throw new NoAnswerError(error)
  return body
}
