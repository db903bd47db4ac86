import { failureText } from '@tolvane/core/failure-text.ts'
import type { MailProvider } from '@tolvane/core/mail-source.ts'
import { providerLabel } from '#shared/text/mailbox-labels.ts'
import { hasNoConnection, noConnection, statusOf } from './provider-failures.ts'

/** Why no mail comes, for the user. What was asked, and the answer's own words, stand in the log. */
export function syncFailure(failure: unknown, provider: MailProvider): string {
  const name = providerLabel(provider)
  if (hasNoConnection(failure)) return noConnection(name)
  const status = statusOf(failure)
  if (!status) return failureText(failure)
  const isPassing = status === 429 || status >= 500
  return isPassing
    ? `${name} is not available right now (error ${status}).`
    : `${name} refused to give the new mail (error ${status}).`
}
