import { type MailRoute, parseMailRoute } from '@tolvane/core/repos/mail/mail-route.ts'
import { asFields, asText } from './arguments.ts'

/** What the All mail list and its count cover. */
export function parseMailListOptions(options: unknown): { includeHidden: boolean; route?: MailRoute } {
  const { includeHidden, route } = asFields(options)
  return { includeHidden: includeHidden === true, route: parseMailRoute(asText(route)) }
}
