/** Why a file could not be read, in words for the text that stands in its place. */
export function safeFailure(failure: unknown): string {
  const message = failure instanceof Error ? failure.message.toLowerCase() : ''
  if (/password|encrypted/.test(message)) return 'encrypted or password-protected file.'
  if (/zip64|64 mb|oversized/.test(message)) return 'archive exceeds safe expansion limits.'
  return 'invalid, damaged, or unsupported file.'
}
