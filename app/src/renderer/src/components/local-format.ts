/** Formats times as the platform does, but follows the machine into another time zone: its formatters keep their first one. */
export function localFormat(options: Intl.DateTimeFormatOptions): { format(time: Date): string } {
  let formatter = new Intl.DateTimeFormat(undefined, options)
  let offset = new Date().getTimezoneOffset()
  return {
    format(time) {
      const offsetNow = new Date().getTimezoneOffset()
      if (offsetNow !== offset) formatter = new Intl.DateTimeFormat(undefined, options)
      offset = offsetNow
      return formatter.format(time)
    },
  }
}
