import { failureText } from '@tolvane/core/failure-text.ts'
import { NotSentError, notSentFrom } from '@tolvane/core/mail-errors.ts'
import { hasNoConnection, isDefinitiveFailure, isRefusal, noConnection } from '../mailbox/provider-failures.ts'

export interface SendFailureOutcome {
  /** For the user. */
  readonly message: string
  /** The mail may have been delivered all the same. */
  readonly uncertain: boolean
}

const UNCONFIRMED = 'Delivery could not be confirmed. Check Sent before retrying.'

/**
 * `provider` as the user knows it. `isRetry`: an earlier try may have delivered the mail, so nobody is advised to send it
 * again.
 */
export function sendFailureOutcome(failure: unknown, provider: string, isRetry = false): SendFailureOutcome {
  return isNotSent(failure)
    ? { message: whyNotSent(failure, provider, isRetry), uncertain: false }
    : { message: `${whyUnclear(failure, provider)} ${UNCONFIRMED}`, uncertain: true }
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
  return failure instanceof NotSentError || isDefinitiveFailure(failure) || neverConnected(failure)
}

/** The request never left this machine. A connection that broke off later may have taken it along. */
function neverConnected(failure: unknown): boolean {
  return failure instanceof TypeError && isConnectFailure(failure.cause) // `fetch` fails with a TypeError
}

function isConnectFailure(cause: unknown): boolean {
  if (cause instanceof AggregateError) return cause.errors.every(isConnectFailure) // one for each address of the name
  const { syscall, code } = (cause ?? {}) as { readonly syscall?: unknown; readonly code?: unknown }
  return syscall === 'getaddrinfo' || syscall === 'connect' || code === 'UND_ERR_CONNECT_TIMEOUT'
}

function whyNotSent(failure: unknown, provider: string, isRetry: boolean): string {
  const reason = (failure instanceof NotSentError && failure.cause) || failure
  const advice = (text: string) => (isRetry ? '' : text)
  if (hasNoConnection(reason)) {
    return noConnection(provider) + advice(' Nothing was sent, so send it again when you are online.')
  }
  if (!isRefusal(reason)) return failureText(reason)
  return reason.isTransient
    ? `${provider} is not available right now.${advice(' Nothing was sent, so send it again in a few minutes.')}`
    : `${provider} refused this message${advice(`, so change it or write it in ${provider} itself`)}: ${reason.detail}`
}

function whyUnclear(failure: unknown, provider: string): string {
  if (hasNoConnection(failure)) return `The connection to ${provider} broke off.`
  return isRefusal(failure) ? `${provider} answered with an error (${failure.status}).` : failureText(failure)
}
