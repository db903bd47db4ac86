import { failureText } from '@tolvane/core/failure-text.ts'
import type { MailProvider } from '@tolvane/core/mail-source.ts'
import { providerLabel } from '#shared/text/mailbox-labels.ts'
import { outage, statusOf } from './provider-failures.ts'

/** Why no mail comes, for the user. What was asked, and the answer's own words, stand in the log. */
export function syncFailure(failure: unknown, provider: MailProvider): string {
  const name = providerLabel(provider)
  const status = statusOf(failure)
  const reason = status ? `${name} refused to give the new mail (error ${status}).` : failureText(failure)
  return outage(failure, name) ?? reason
}
