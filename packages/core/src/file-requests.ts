import { NoAnswerError, NotSignedInError } from './mail-errors.ts'
import type { ProviderRefusal } from './provider-requests.ts'

/**
 * Nothing was said about what was asked for: the connection broke, as `fetch` reports it, there was no token to ask with,
 * or the provider had no time.
 */
export function isUnanswered(error: unknown): boolean {
  if (error instanceof NoAnswerError || error instanceof NotSignedInError) return true
  if (error instanceof TypeError) return error.cause !== undefined
  return (error as Partial<ProviderRefusal> | null)?.isTransient === true
}

/**
 * Requests for what belongs to a mail, such as its files. When the connection breaks, the whole page of mail has to fail:
 * it then comes again, while mail once stored would stay without its files. But not a second time for the same mail,
 * since a file that breaks every connection would keep all other mail away.
 */
export class FileRequests {
  /** The mails that had to go on without an answer. */
  readonly givenUp = new Set<string>()
  readonly #unanswered = new Set<string>()

  /** Null when there was no answer, and an earlier request for this mail had none either. */
  async answer<Body>(messageId: string, request: Promise<Body>): Promise<Body | null> {
    try {
      return await request
    } catch (error) {
      const isForRate = (error as Partial<ProviderRefusal> | null)?.isRateLimit === true // that says nothing of the mail
      if (!isUnanswered(error) || isForRate) throw error
      if (!this.#unanswered.has(messageId)) {
        this.#unanswered.add(messageId)
        throw error
      }
      this.givenUp.add(messageId)
      return null
    }
  }

  /** After an `isRefusal`, which says nothing of other mail, it is null at once. */
  answerUnlessRefused<Body>(
    messageId: string,
    request: Promise<Body>,
    isRefusal: (error: unknown) => boolean,
  ): Promise<Body | null> {
    const answer = request.catch((error: unknown) => {
      if (!isRefusal(error)) throw error
      this.givenUp.add(messageId)
      return null
    })
    return this.answer(messageId, answer)
  }
}
