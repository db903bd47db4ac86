import { failureText } from './failure-text.ts'
import type { MailProvider } from './mail-source.ts'

/** The stored grant is gone or revoked: only the user can help, by signing in again. */
export class NotSignedInError extends Error {
  override readonly name = 'NotSignedInError'
  readonly provider: MailProvider
  /** What to do so that it doesn't happen again, where that is known. */
  readonly advice?: string

  constructor(provider: MailProvider, cause?: unknown, advice?: string) {
    const label = provider === 'google' ? 'Google' : 'Microsoft'
    super(`No ${label} account is connected. Run the first-run setup to sign in.`, { cause })
    this.provider = provider
    this.advice = advice
  }
}

/** Nobody answered, or somebody other than the provider did. What became of the request isn't known. */
export class NoAnswerError extends Error {
  override readonly name = 'NoAnswerError'

  constructor(message: string, cause?: unknown) {
    super(message, { cause })
  }
}

/** A send failed before its delivering request, so nothing left the mailbox. */
export class NotSentError extends Error {
  override readonly name = 'NotSentError'
  /** Present when the step that failed was a request to the provider. */
  readonly status?: number

  constructor(message: string, { status, cause }: { status?: number; cause?: unknown } = {}) {
    super(message, { cause })
    if (status !== undefined) this.status = status
  }
}

export function notSentFrom(error: unknown, status?: number): NotSentError {
  return new NotSentError(failureText(error), { status, cause: error })
}

/**
 * Ends a new try to send, because the draft of the one before it is gone from the mailbox and Sent doesn't show its mail
 * yet. Where that was the same mail, the doubt goes on. Where it was another, the user may send this one as well.
 */
export function probablyLeft(provider: string, isSameMail: boolean): Error {
  const fate = `is no longer among the drafts in ${provider}, so it has probably left.`
  if (isSameMail) return new Error(`This message ${fate}`)
  return new NotSentError(`An earlier try of this message ${fate} Send this one only if it should go out too.`)
}

export class RedirectPortBusyError extends Error {
  override readonly name = 'RedirectPortBusyError'
  readonly port: number
  readonly registeredAs: string

  constructor(port: number, registeredAs: string) {
    super(
      `Port ${port} is already in use, so sign-in cannot listen on it. The app registration names ${registeredAs} ` +
        'as its redirect URI, and the provider will reject any other port. Close whatever holds it and try again.',
    )
    this.port = port
    this.registeredAs = registeredAs
  }
}
