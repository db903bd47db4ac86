/** A model route failed. The message is a whole sentence and never holds text of a mail. */
export class ProviderError extends Error {
  override readonly name: string = 'ProviderError'
  /** The adapter's id, or `jev`. */
  readonly provider: string
  /** The same request may succeed later. Otherwise the failure speaks for the whole route. */
  readonly transient: boolean

  constructor(provider: string, message: string, { transient, cause }: { transient: boolean; cause?: unknown }) {
    super(message, cause === undefined ? undefined : { cause })
    this.provider = provider
    this.transient = transient
  }
}

/** The route turned a call away because nobody is signed in to it, or no longer. */
export class SignedOutError extends ProviderError {
  override readonly name = 'SignedOutError'
}

/** The model took longer than the call could wait. */
export class TimeOutError extends ProviderError {
  override readonly name = 'TimeOutError'
}

/** The subscription's usage limit is spent. */
export class LimitExhaustedError extends ProviderError {
  override readonly name = 'LimitExhaustedError'
  /** How it was noticed. */
  readonly detail: string

  constructor(provider: string, detail: string) {
    super(
      provider,
      `The ${provider} subscription has no usage left right now. ` +
        'Work already done is kept; the rest resumes on the next pass.',
      { transient: true },
    )
    this.detail = detail
  }
}

/** It keeps neither the rejected answer nor the parser's error, because both can quote a mail. */
export class SchemaViolationError extends ProviderError {
  override readonly name = 'SchemaViolationError'

  constructor(provider: string) {
    super(provider, `${provider} returned output that did not match the requested schema.`, { transient: true })
  }
}

/** A spent limit is still spent a moment later, and the agents end their pass on it: a retry would only hide it. */
export function isWorthOneRetry(error: unknown): boolean {
  return error instanceof ProviderError && error.transient && !(error instanceof LimitExhaustedError)
}
