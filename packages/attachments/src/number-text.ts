/** What a cell's format makes of its number. A duration can have more than 24 hours. */
export type NumberKind = 'number' | 'date' | 'duration'

/** Formats that have a number in place of a text. Some of them look different in each language. */
const DATE_FORMATS = [
  [14, 22],
  [27, 36],
  [45, 47],
  [50, 58],
] as const
const DURATION_FORMAT = 46

const MINUTE_MS = 60_000
const DAY_MS = 24 * 60 * MINUTE_MS
/** The day with the number 0. Workbooks from old Macs begin later. */
const FIRST_DAY_MS = Date.UTC(1899, 11, 30)
const FIRST_DAY_1904_MS = Date.UTC(1904, 0, 1)

/** `code` is the text of a format that the workbook defines itself, such as "d.m.yyyy". */
export function numberKind(formatId: number, code: string | undefined): NumberKind {
  if (formatId === DURATION_FORMAT || /\[h+\]/i.test(code ?? '')) return 'duration'
  if (code === undefined)
    return DATE_FORMATS.some(([from, to]) => from <= formatId && formatId <= to) ? 'date' : 'number'
  const signs = code.replace(/\[[^\]]*\]|"[^"]*"|[\\_*]./g, '') // without colours, literal text and gaps
  return /[ymdhs]/i.test(signs) ? 'date' : 'number'
}

export function numberText(value: number, kind: NumberKind, from1904: boolean): string {
  if (kind === 'number' || !Number.isFinite(value)) return String(value)
  if (kind === 'date') return dateText(value, from1904)
  const minutes = Math.round((value * DAY_MS) / MINUTE_MS)
  const length = Math.abs(minutes)
  return `${minutes < 0 ? '-' : ''}${Math.floor(length / 60)}:${String(length % 60).padStart(2, '0')}`
}

/** The date, the time or both, whichever the number has. */
function dateText(days: number, from1904: boolean): string {
  const date = new Date((from1904 ? FIRST_DAY_1904_MS : FIRST_DAY_MS) + Math.round(days * DAY_MS))
  if (Number.isNaN(date.getTime())) return ''
  const [day, time] = date.toISOString().slice(0, -8).split('T')
  if (0 <= days && days < 1) return time
  return time === '00:00' ? day : `${day} ${time}`
}
