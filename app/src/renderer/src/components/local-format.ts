/** Formats times as the platform does, but follows the machine into another time zone: its formatters keep their first one. */
export function localFormat(options: Intl.DateTimeFormatOptions): { format(time: Date): string } {
  let formatter = new Intl.DateTimeFormat(undefined, options)
  let zone = offsets()
  return {
    format(time) {
      const zoneNow = offsets()
      if (zoneNow !== zone) formatter = new Intl.DateTimeFormat(undefined, options)
      zone = zoneNow
      return formatter.format(time)
    },
  }
}

/** In winter and in summer: two zones may differ in one of them only. */
function offsets(): string {
  return [0, 6].map((month) => new Date(2026, month).getTimezoneOffset()).join()
}
