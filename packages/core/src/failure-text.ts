/** What a failure says of itself, as the user reads it. */
export function failureText(failure: unknown): string {
  return (failure instanceof Error && failure.message) || String(failure)
}

/** What the log may hold of an error: its name and where it came from. Its message can quote a mail. */
export function loggableError(error: unknown): string {
  if (!(error instanceof Error)) return typeof error
  const header = `${error.name}: ${error.message}`
  const stack = error.stack ?? ''
  if (!stack.startsWith(header)) return error.name
  const frames = stack
    .slice(header.length)
    .split('\n')
    .filter((line) => /^\s+at /.test(line))
  return [error.name, ...frames].join('\n')
}
