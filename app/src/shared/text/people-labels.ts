export function senderLabel(message: {
  readonly fromName: string | null
  readonly fromAddress: string | null
}): string {
  return message.fromName?.trim() || message.fromAddress?.trim() || '(unknown sender)'
}

/** The heading of a draft's box: the first recipient, and how many more there are. */
export function recipientLabel(recipients: readonly { readonly name?: string; readonly address?: string }[]): string {
  const [first, ...others] = recipients.map(({ name, address }) => name || address).filter(Boolean)
  if (!first) return 'to (unknown recipient)'
  return others.length === 0 ? `to ${first}` : `to ${first} and ${others.length} more`
}
