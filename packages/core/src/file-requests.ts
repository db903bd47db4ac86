import { NotSignedInError } from './mail-errors.ts'

/** Nobody refused the request: the connection broke, as `fetch` reports it, or there was no token to ask with. */
export function isUnanswered(error: unknown): boolean {
  return (error instanceof TypeError && error.cause !== undefined) || error instanceof NotSignedInError
}

/**
 * Requests for what belongs to a mail, such as its files. A broken connection must fail the whole page of mail: then it
 * comes again, and not without its files for ever. Only once for each mail, though, since a file that breaks every
 * connection would keep all later mail away.
 */
export class FileRequests {
  readonly #unanswered = new Set<string>()

  /** Null when the mail's files got no answer before, either. */
  async answer<Body>(messageId: string, request: Promise<Body>): Promise<Body | null> {
    try {
      return await request
    } catch (error) {
      if (!isUnanswered(error)) throw error
      if (this.#unanswered.has(messageId)) return null
      this.#unanswered.add(messageId)
      throw error
    }
  }
}
