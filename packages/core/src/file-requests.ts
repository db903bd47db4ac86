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
 * Requests for a mail and for what belongs to it, such as its files. When the connection breaks, the whole page of mail has to
 * fail: it then comes again, while mail once stored would stay without its files. But not a second time for the same mail,
 * since a file that breaks every connection would keep all other mail away.
 */
export class FileRequests {
  /** The mails that had to go on without an answer. They are asked for again later. */
  readonly givenUp = new Set<string>()
  readonly #unanswered = new Set<string>()
  readonly #isRefusal: (error: unknown) => boolean

  /** `isRefusal`: whether an error says nothing of other mail. */
  constructor(isRefusal: (error: unknown) => boolean) {
    this.#isRefusal = isRefusal
  }

  /** Null when it was refused, or when there was no answer, and an earlier request for this mail had none either. */
  async answer<Body>(messageId: string, request: Promise<Body>): Promise<Body | null> {
    try {
      return await request
    } catch (error) {
      if (!this.#isRefusal(error) && !this.#isUnansweredAgain(messageId, error)) throw error
      this.givenUp.add(messageId)
      return null
    }
  }

  /** The same for a file. What the provider refuses for good is its last word, and the mail is whole without it. */
  file<Content>(messageId: string, request: Promise<Content | null>): Promise<Content | null> {
    const content = request.catch((error: unknown) => {
      if ((error as Partial<ProviderRefusal> | null)?.isTransient === false) return null
      throw error
    })
    return this.answer(messageId, content)
  }

  #isUnansweredAgain(messageId: string, error: unknown): boolean {
    const isForRate = (error as Partial<ProviderRefusal> | null)?.isRateLimit === true // that says nothing of the mail
    if (!isUnanswered(error) || isForRate) return false
    const isAgain = this.#unanswered.has(messageId)
    this.#unanswered.add(messageId)
    return isAgain
  }
}
