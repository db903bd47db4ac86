/** Formats times as the platform does, but follows the machine into another time zone: its own formatters keep their first one. */
export function localFormat(options: Intl.DateTimeFormatOptions): { format(time: Date): string } {
  const formatter = new Intl.DateTimeFormat(undefined, { ...options, timeZone: 'UTC' })
  return {
    format: (time) => formatter.format(time.getTime() - time.getTimezoneOffset() * 60_000), // what the clock on the wall says
  }
}
