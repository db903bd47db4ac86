import { NotSentError, notSentFrom } from '@tolvane/core/mail-errors.ts'
import { failureText, isDefinitiveFailure } from '../mailbox/provider-failures.ts'

export interface SendFailureOutcome {
  readonly message: string
  /** The mail may have been delivered all the same. */
  readonly uncertain: boolean
}

const UNCONFIRMED = 'Delivery could not be confirmed. Check Sent before retrying.'

export function sendFailureOutcome(failure: unknown): SendFailureOutcome {
  const message = failureText(failure)
  return isNotSent(failure) ? { message, uncertain: false } : { message: `${message} ${UNCONFIRMED}`, uncertain: true }
}

/** Runs what comes before the request that delivers the mail: whatever goes wrong here, nothing has left. */
export async function beforeProviderSend<Result>(steps: () => Result | Promise<Result>): Promise<Result> {
  try {
    return await steps()
  } catch (error) {
    throw error instanceof NotSentError ? error : notSentFrom(error)
  }
}

/** For a draft that is sent at once, without the composer. */
export function legacySendFailureMessage(failure: unknown): string {
  const verdict = isNotSent(failure)
    ? 'The message was not sent. Nothing was delivered, so it is safe to try again.'
    : 'TolvaneMail could not confirm whether the message was sent. Check the mailbox Sent folder before trying again.'
  return `${verdict} Provider detail: ${failureText(failure)}`
}

/** Beyond doubt. */
function isNotSent(failure: unknown): boolean {
  return failure instanceof NotSentError || isDefinitiveFailure(failure)
}
