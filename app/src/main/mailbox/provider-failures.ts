import { failureText } from '@tolvane/core/failure-text.ts'
import { NoAnswerError, NotSignedInError } from '@tolvane/core/mail-errors.ts'
import type { MailSource } from '@tolvane/core/mail-source.ts'
import type { ProviderRefusal } from '@tolvane/core/provider-requests.ts'
import { providerLabel } from '#shared/text/mailbox-labels.ts'

/** The provider turned the request down, so nothing was done. Without an answer, or with 408, it may have been. */
export function isDefinitiveFailure(failure: unknown): boolean {
  const status = statusOf(failure)
  return status >= 400 && status < 500 && status !== 408
}

/**
 * No token could be had only because the sign-in service gave no answer: the machine is offline, or the service is down.
 * The grant may be as good as before, so this is no reason to ask the user to sign in again.
 */
export function isSignInUnreachable(failure: unknown): boolean {
  if (!(failure instanceof NotSignedInError && failure.cause instanceof Error)) return false
  const reason = failure.cause.cause
  const status = statusOf(reason)
  // `fetch` fails with a TypeError.
  return reason instanceof TypeError || reason instanceof NoAnswerError || status === 429 || status >= 500
}

/** Causes can lead in a circle. */
const MAX_CAUSE_DEPTH = 5

/** Nothing came back at all, as when the machine is offline. */
export function hasNoConnection(failure: unknown, depth = MAX_CAUSE_DEPTH): boolean {
  if (failure instanceof TypeError || failure instanceof NoAnswerError || isSignInUnreachable(failure)) return true
  return depth > 0 && failure instanceof Error && !statusOf(failure) && hasNoConnection(failure.cause, depth - 1)
}

/** The same for the user. */
export function noConnection(providerName: string): string {
  return `There is no connection to ${providerName}.`
}

/** Why the provider can't do anything now, for the user. Null when it can, and the failure has another reason. */
export function outage(failure: unknown, providerName: string): string | null {
  if (hasNoConnection(failure)) return noConnection(providerName)
  const status = statusOf(failure)
  return status === 429 || status >= 500 ? `${providerName} is not available right now (error ${status}).` : null
}

/** Why the provider did not do as asked, for the user. */
export function reasonOf(failure: unknown, { provider }: Pick<MailSource, 'provider'>): string {
  const name = providerLabel(provider)
  return outage(failure, name) ?? (isRefusal(failure) ? refusalText(failure, name) : failureText(failure))
}

function refusalText({ status, detail }: ProviderRefusal, providerName: string): string {
  const refusal = `${providerName} refused that (error ${status})`
  return detail === '' ? `${refusal}.` : `${refusal}: ${detail}`
}

/** Passes the provider's answer on. Its failure becomes one that the user can read. */
export function withReason<Answer>(source: Pick<MailSource, 'provider'>, answer: Promise<Answer>): Promise<Answer> {
  return answer.catch((error: unknown) => {
    throw new Error(reasonOf(error, source), { cause: error })
  })
}

export function isRefusal(failure: unknown): failure is ProviderRefusal {
  return failure instanceof Error && 'detail' in failure
}

/** The HTTP status of the provider's answer, or NaN without one. */
export function statusOf(failure: unknown): number {
  return Number((failure as { status?: unknown } | null | undefined)?.status)
}

/** The HTTP status of a failure, or of what caused it. */
export function errorStatus(failure: unknown): number | null {
  let error = failure
  for (let depth = 0; depth < MAX_CAUSE_DEPTH; depth++) {
    if (typeof error !== 'object' || error === null) return null
    const { status, cause } = error as { status?: unknown; cause?: unknown }
    if (typeof status === 'number') return status
    error = cause
  }
  return null
}
